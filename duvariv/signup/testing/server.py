#!/usr/bin/python3
"""A provider's sign-up server on the loopback interface.

It writes its port to FOLDER/port, each request's first line to FOLDER/log, and each account to FOLDER/accounts.
It refuses the postcode ZE1 1ZZ, and the host names "ann" and those of its accounts. While FOLDER/hang holds the
first line of a request, that request gets no answer; while FOLDER/close does, the connection is closed instead.
FOLDER/prices is a newer price list.
"""
import argparse, os, pathlib, socketserver

options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
options.add_argument("folder", type=pathlib.Path)
options.add_argument("--port", type=int, default=0)
options.add_argument("--with-parent", action="store_true", help="ends when the process that started it does")
options = options.parse_args()

FILES = {
    "TNCS": ("2", ["<H1>Conditions of Use</H1>", "<P>Be kind to others.", "<P>Pay your bills."]),
    "PKEY": ("1", ["no key"]),
    "WLCM": ("1", ["<H1>Welcome</H1>", "<P>Your account is ready. Start the program again to use it."]),
}
NEEDED = "CTTL CSUR CAD1 CAD2 CPCO TN1N CCNU CCEX CCOW PAYF SECR PWDP SVCT".split()
accounts = set()


def append(name, line):
    with open(options.folder / name, "a", encoding="latin-1") as file:
        print(line, file=file)


def is_named_in(name, line):
    path = options.folder / name
    return path.exists() and path.read_text().strip() == line


def is_free(name):
    return name != "ann" and name not in accounts


def update(code, fields):
    prices = options.folder / "prices"
    if prices.exists():
        FILES["INIF"] = ("2", prices.read_text().splitlines())
    if code not in FILES or FILES[code][0] == fields.get("VRSN"):
        return ["200 up to date"]
    version, lines = FILES[code]
    return ["VRSN " + version] + ["=" + line for line in lines]


def check(fields):
    problems = [key + " This is missing." for key in NEEDED if key not in fields]
    problems += [key + " That postcode is not in use." for key in ("CPCO", "SPCO") if fields.get(key) == "ZE1 1ZZ"]
    return ["4DAT refused"] + problems if problems else []


def offer(names):
    reply = []
    for name in names:
        reply.append(f"HINF {'+' if is_free(name) else '-'} {name}")
        reply += [f"HADD {'+' if is_free(other) else '-'} {other}" for other in (name + "1", name + "-uk")]
    return reply


def answer(lines):
    verb, _, subject = lines[0].split()
    fields = {line[:4]: line[5:] for line in lines[1:]}
    names = [line.split()[1] for line in lines if line.startswith("HOST ")]
    if verb == "UPDT":
        return update(subject, fields)
    if subject == "CHEK":
        return ["~Checking your details"] + (check(fields) or ["200 accepted"])
    if subject == "HSTN":
        return offer(names)
    if subject != "REGC" or len(names) != 1:
        return ["000 what?"]
    if refusal := check(fields) or ([] if is_free(names[0]) else offer(names)):
        return refusal
    accounts.add(names[0])
    append("accounts", " ".join([names[0]] + [fields[key] for key in ("CSUR", "CPCO", "PAYF", "PWDP")]))
    return ["200 registered"]


class Caller(socketserver.StreamRequestHandler):
    def handle(self):
        lines = []
        for raw in self.rfile:
            line = raw.decode("latin-1").rstrip("\r\n")
            if line != ".":
                lines.append(line.removeprefix("."))
                continue
            closes, hangs = is_named_in("close", lines[0]), is_named_in("hang", lines[0])
            append("log", lines[0])
            if closes:
                return
            if not hangs:
                self.wfile.write("".join(line + "\r\n" for line in answer(lines) + ["."]).encode("latin-1"))
            lines = []


socketserver.ThreadingTCPServer.daemon_threads = socketserver.ThreadingTCPServer.allow_reuse_address = True
server, parent = socketserver.ThreadingTCPServer(("127.0.0.1", options.port), Caller), os.getppid()
server.timeout = 2
append("port", server.server_address[1])
while not options.with_parent or os.getppid() == parent:
    server.handle_request()
