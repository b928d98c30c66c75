#!/usr/bin/python3
"""Stands in for pppd. It keeps its process id and its options in the files RECORD.pid and RECORD.options, and is up
once its greeting has come back over the line. The password "wrong" is refused."""
import os, sys

record, given = sys.argv[1], open("/dev/fd/3", "rb").read()
with open(record + ".options", "wb") as options, open(record + ".pid", "w") as pid:
    options.write(given)
    pid.write(str(os.getpid()))
if b'password "wrong"' in given:
    sys.exit(19)
os.write(0, b"~hello~")
heard = b""
while b"~hello~" not in heard:
    heard += os.read(0, 100) or sys.exit(1)
print("local  IP address 10.64.0.2\nremote IP address 10.64.0.1", flush=True)
while os.read(0, 4096):
    pass
