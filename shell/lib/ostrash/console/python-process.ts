import { lifelineDescriptor } from "../sessions/lifeline";

/**
 * Runs the Python of a console. It speaks like the process for JavaScript. A text in the program
 * itself: so it is there wherever that is.
 */
export const pythonProcess = String.raw`
import sys
# The client can be started in any folder, such as one of downloads: its files are no modules.
sys.path = [folder for folder in sys.path if folder]
import ast, builtins, datetime, decimal, getpass, json, os, select, signal, threading, time, traceback

# What commands start writes to standard output too: keep the channel apart from it.
channel = os.dup(1)
os.dup2(2, 1)
commands = os.fdopen(os.dup(0), "r", encoding="utf-8")
os.dup2(os.open(os.devnull, os.O_RDONLY), 0)
answers = os.fdopen(3, "r", encoding="utf-8")
questions = 0


# A busy script does not see by itself that its backend has gone. An idle one ends by itself.
def end_with_backend():
    lifeline = select.poll()
    lifeline.register(${lifelineDescriptor}, 0)
    lifeline.poll()
    time.sleep(1)
    os._exit(0)


if hasattr(select, "poll"):
    threading.Thread(target=end_with_backend, daemon=True).start()


def as_text(value):
    if isinstance(value, (datetime.date, datetime.time, decimal.Decimal)):
        return str(value)
    raise TypeError(f"{type(value).__name__} is no value for SQL")


def send(message):
    data = (json.dumps(message, default=as_text) + "\n").encode()
    while data:
        data = data[os.write(channel, data):]


def ask(question):
    global questions
    questions += 1
    send({"ask": questions, **question})
    while True:
        line = answers.readline()
        if not line:
            os._exit(0)
        answer = json.loads(line)
        if answer["to"] != questions:
            continue
        if "error" in answer:
            raise RuntimeError(answer["error"])
        return answer.get("value")


class Output:
    """Everything printed, in order with the results."""
    encoding = "utf-8"

    def write(self, text):
        if text:
            send({"print": text})

    def flush(self):
        pass


class Session:
    def run_sql(self, sql, params=()):
        return ask({"sql": sql, "params": list(params)})


def read(prompt="", kind="text"):
    answer = ask({"prompt": str(prompt), "type": kind})
    if answer is None:
        raise EOFError("Cancelled")
    return answer


builtins.input = read
getpass.getpass = lambda prompt="Password: ", stream=None: read(prompt, "password")
sys.stdout = sys.stderr = Output()
names = {"__name__": "__main__", "session": Session(), "run_sql": Session().run_sql}


def run(code):
    tree = ast.parse(code, "<console>")
    value = None
    # The value of a command is that of its last expression.
    if tree.body and isinstance(tree.body[-1], ast.Expr):
        last = ast.Expression(tree.body.pop().value)
        exec(compile(tree, "<console>", "exec"), names)
        value = eval(compile(last, "<console>", "eval"), names)
    else:
        exec(compile(tree, "<console>", "exec"), names)
    return None if value is None else repr(value)


def ignore(*_):
    pass


while True:
    signal.signal(signal.SIGINT, ignore)
    line = commands.readline()
    if not line:
        break
    try:
        signal.signal(signal.SIGINT, signal.default_int_handler)
        answer = {"value": run(json.loads(line)["code"])}
    except KeyboardInterrupt:
        answer = {"error": "Interrupted"}
    except BaseException as error:
        text = traceback.format_exception_only(type(error), error)[-1].strip()
        places = [f.lineno for f in traceback.extract_tb(error.__traceback__) if f.filename == "<console>"]
        place = getattr(error, "lineno", None) or (places[-1] if places else None)
        answer = {"error": f"{text} (Ln {place})" if place else text}
    signal.signal(signal.SIGINT, ignore)
    send(answer)

# Open files are written when the last name for them goes.
names.clear()
`;
