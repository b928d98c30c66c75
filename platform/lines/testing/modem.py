#!/usr/bin/python3
"""A modem on a pseudo-terminal, with the computer at the far end of its line.

DEVICE becomes a link to the terminal. What happens is written to DEVICE.log. Lines written to the pipe DEVICE.control:
  answer TEXT   the result of a coming dial, such as BUSY; SILENCE rings until the caller gives up
  drop          the carrier is lost
  say TEXT      the far end sends a line
  login U P     the far end wants this user and password from now on
"""
import argparse, os, select, socket, time, tty

options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawTextHelpFormatter)
options.add_argument("device")
options.add_argument("--login", nargs=2, metavar=("USER", "PASSWORD"), help="the far end asks for these first")
options.add_argument("--protocol", action="store_true", help="after the login it asks \"Protocol:\", and says HELLO")
options.add_argument("--port", type=int, help="then it passes bytes to this loopback port; else it sends them back")
options.add_argument("--connect", default="CONNECT 28800/ARQ", help="the result of a dial that succeeds")
options.add_argument("--with-parent", action="store_true", help="ends when the process that started it does")
options = options.parse_args()


def log(text):
    with open(options.device + ".log", "a", encoding="latin-1") as file:
        print(text, file=file)


class Modem:
    def __init__(self):
        self.answers, self.master, self.held, self.peer, self.mode = [], None, None, None, "commands"
        self.plug_in()

    def plug_in(self):
        """A new terminal. While nobody uses it we hold it open, or it would report a hang-up without pause."""
        old = [fd for fd in (self.master, self.held) if fd is not None]
        self.master, self.held = os.openpty()
        tty.setraw(self.held)
        os.symlink(os.ttyname(self.held), options.device + ".new")
        os.replace(options.device + ".new", options.device)
        for fd in old:
            os.close(fd)
        self.echo = True
        self.on_hook()

    def on_hook(self):
        if self.peer:
            self.peer.close()
        if self.mode != "commands":
            log("on hook")
        self.mode, self.typed, self.peer, self.user = "commands", b"", None, None

    def send(self, data):
        while data:
            data = data[os.write(self.master, data):]

    def result(self, text):
        self.send(b"\r\n" + text.encode() + b"\r\n")

    def from_terminal(self):
        try:
            data = os.read(self.master, 4096)
        except OSError:  # The computer has closed the port, which drops DTR.
            self.held = os.open(options.device, os.O_RDWR | os.O_NOCTTY)
            return self.on_hook()
        if self.held is not None:
            self.held = os.close(self.held)
        if self.mode == "ringing":
            self.on_hook()
            return self.result("NO CARRIER")
        if data == b"+++" and self.mode in ("login", "protocol", "data"):
            self.mode, self.typed = "escaped", b""
            return self.result("OK")
        for at in range(len(data)):
            if self.mode == "data":
                return self.peer.sendall(data[at:]) if self.peer else self.send(data[at:])
            self.type(data[at:at + 1])

    def type(self, byte):
        if self.mode in ("login", "protocol") or self.echo:
            self.send(byte)  # The far end echoes even the password, as careless ones do.
        if byte != b"\r":
            self.typed += byte
            return
        line, self.typed = self.typed.decode("latin-1"), b""
        if self.mode == "protocol":
            self.send(b"\nHELLO\r\n")
            return self.go_through()
        self.log_in(line) if self.mode == "login" else self.command(line.strip().upper())

    def command(self, line):
        if not line.startswith("AT"):
            return
        log(line)
        if line.startswith("ATD"):
            return self.dial()
        if line.startswith(("ATH", "ATZ")):
            self.on_hook()
        self.echo = "E0" not in line and (self.echo or "E1" in line or line == "ATZ")
        self.result("ERROR" if "BAD" in line else "OK")

    def dial(self):
        answer = self.answers.pop(0) if self.answers else options.connect
        if answer == "SILENCE":
            self.mode = "ringing"
            return
        self.result(answer)
        if answer == options.connect:
            log("connected")
            self.mode = "login"
            self.send(b"\r\nWelcome\r\nlogin: ") if options.login else self.go_through()

    def log_in(self, line):
        if self.user is None:
            self.user = line
            return self.send(b"\nPassword: ")
        good, self.user = [self.user, line] == options.login, None
        log("logged in" if good else "login refused")
        if good and options.protocol:
            self.mode = "protocol"
            return self.send(b"\nProtocol: ")
        self.send(b"\nStarting PPP\r\n" if good else b"\nLogin incorrect\r\nlogin: ")
        if good:
            self.go_through()

    def go_through(self):
        self.mode = "data"
        if options.port:
            self.peer = socket.create_connection(("127.0.0.1", options.port))
            self.peer.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)

    def from_peer(self):
        if data := self.peer.recv(4096):
            return self.send(data)
        time.sleep(0.2)  # Closing the terminal discards what the computer has not read yet.
        self.plug_in()

    def control(self, line):
        word, _, text = line.partition(" ")
        if word == "answer":
            self.answers.append(text)
        elif word == "say":
            self.send(text.encode("latin-1") + b"\r\n")
        elif word == "login":
            options.login = text.split(" ", 1)
        elif word == "drop":
            self.plug_in()


if not os.path.exists(options.device + ".control"):
    os.mkfifo(options.device + ".control")
control = os.open(options.device + ".control", os.O_RDWR)
modem, parent = Modem(), os.getppid()
while not options.with_parent or os.getppid() == parent:
    ready = select.select([control, modem.master] + ([modem.peer] if modem.peer else []), [], [], 2)[0]
    try:
        if control in ready:
            for line in os.read(control, 4096).decode("latin-1").splitlines():
                modem.control(line)
        elif modem.master in ready:
            modem.from_terminal()
        elif ready:
            modem.from_peer()
    except ConnectionError:
        modem.plug_in()
