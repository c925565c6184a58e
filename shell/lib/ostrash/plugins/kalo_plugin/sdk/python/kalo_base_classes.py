"""What the code for each REST service builds on. It needs nothing but Python 3.9."""

import asyncio
import hashlib
import hmac
import json
import secrets
import ssl
from base64 import b64encode
from dataclasses import dataclass
from decimal import Decimal
from time import monotonic
from typing import Any, AsyncIterator, Awaitable, Callable, Dict, Generic, Iterable, List, Optional, TypeVar, Union
from urllib.error import HTTPError
from urllib.parse import quote, urlencode, urlsplit
from urllib.request import HTTPSHandler, Request, build_opener

Document = TypeVar("Document")
Given = TypeVar("Given")
OutParameters = TypeVar("OutParameters")
ResultSet = TypeVar("ResultSet")


class KaloError(Exception):
    """The service has refused a request. Without a status, it could not be asked."""

    def __init__(self, message: str, status: Optional[int] = None) -> None:
        super().__init__(message)
        self.status = status


class KaloDocumentNotFoundError(Exception):
    """A find that must answer a document has found none."""


class KaloDocumentList(List[Document]):
    """A page of documents that knows the next one."""

    has_more = True

    def __init__(self, items: Iterable[Document], next_page: Callable[[], Awaitable[Any]]) -> None:
        super().__init__(items)
        self.next = next_page


class KaloLastDocumentList(List[Document]):
    has_more = False


@dataclass
class KaloProcedureResult(Generic[OutParameters, ResultSet]):
    out_parameters: OutParameters
    result_sets: List[ResultSet]


class KaloBaseService:
    """Speaks HTTP with one REST service, on behalf of whoever has signed in."""

    # The service's own accounts. Their passwords never travel.
    _own_vendor = "0x30000000000000000000000000000000"

    def __init__(self, base_url: str, auth_path: str, verify_tls_cert: Union[bool, str]) -> None:
        # Behind some URLs a path leads to another server, which would get the password.
        if urlsplit(f"{base_url}{auth_path}").netloc != urlsplit(base_url).netloc:
            raise ValueError(f'"{auth_path}" is no path of {base_url}.')
        self.base_url = base_url
        # In seconds.
        self.default_timeout = 8.0
        # The transaction of the last write.
        self.last_gtid: Optional[str] = None
        self._auth_url = self.address_of(f"{base_url}{auth_path}")
        self._token: Optional[str] = None
        context = ssl.create_default_context(cafile=verify_tls_cert if isinstance(verify_tls_cert, str) else None)
        if not verify_tls_cert:
            context.check_hostname = False
            context.verify_mode = ssl.CERT_NONE
        self._opener = build_opener(HTTPSHandler(context=context))

    def address_of(self, path: str) -> str:
        """Names in paths may hold any sign. What stands before them is an address already."""
        return quote(self.base_url, safe="%/:@[]") + quote(path[len(self.base_url) :])

    async def send_request(self, url: str, method: str = "GET", body: Any = None, decimals: Iterable[str] = ()) -> Any:
        """Answers what the service does. Numbers of the fields in `decimals` keep their digits."""
        return _read(await asyncio.to_thread(self._send, url, method, body), decimals)

    async def _authenticate(self, app: str, username: str, password: str, vendor: Optional[str]) -> None:
        self._token = None
        if vendor is None:
            apps = await self.send_request(f"{self._auth_url}/authApps")
            vendor = next((one["vendorId"] for one in apps if one["name"] == app), None)
        if vendor is None:
            raise KaloError("Authentication failed. The authentication app does not exist.")
        login = {"authApp": app, "sessionType": "bearer"}
        if vendor == self._own_vendor:
            answer = await self._prove({**login, "user": username}, password)
        else:
            answer = {**login, "username": username, "password": password}
        self._token = (await self.send_request(f"{self._auth_url}/login", "POST", answer))["accessToken"]

    async def _deauthenticate(self) -> None:
        await self.send_request(f"{self._auth_url}/logout", "POST")
        self._token = None

    async def _prove(self, login: Dict[str, str], password: str) -> Dict[str, Any]:
        """Shows that the user knows the password, without telling it."""
        nonce = secrets.token_hex(10)
        challenge = await self.send_request(f"{self._auth_url}/login", "POST", {**login, "nonce": nonce})
        whole, iterations, salt = challenge["nonce"], challenge["iterations"], bytes(challenge["salt"])
        # Anybody could have sent another.
        if not whole.startswith(nonce):
            raise KaloError("The service has answered the login of somebody else.")
        message = f"n={login['user']},r={nonce},r={whole},s={b64encode(salt).decode()},i={iterations},r={whole}"
        salted = hashlib.pbkdf2_hmac("sha256", password.encode(), salt, iterations)
        key = hmac.digest(salted, b"Client Key", "sha256")
        signature = hmac.digest(hashlib.sha256(key).digest(), message.encode(), "sha256")
        proof = [one ^ other for one, other in zip(key, signature)]
        return {"clientProof": proof, "nonce": whole, "state": "response"}

    def _send(self, url: str, method: str, body: Any) -> str:
        data = None if body is None else _write(body).encode()
        request = Request(url, data, {"Content-Type": "application/json"}, method=method)
        if self._token:
            # Another server, to which this one sends on, learns nothing of it.
            request.add_unredirected_header("Authorization", f"Bearer {self._token}")
        try:
            with self._opener.open(request, timeout=self.default_timeout) as response:
                return response.read().decode()
        except HTTPError as error:
            raise KaloError(_refusal(error), error.code) from None
        except OSError as error:
            raise KaloError(f"Error during request to endpoint {url}. {error}") from error


class KaloBaseSchema:
    def __init__(self, service: KaloBaseService, request_path: str) -> None:
        self.service = service
        self.request_path = request_path


class KaloBaseObject:
    """What the classes of tables, views and routines share. Their paths begin with the service's address."""

    _keys: List[str] = []
    decimals: List[str] = []

    def __init__(self, schema: KaloBaseSchema, request_path: str) -> None:
        self.service = schema.service
        self.url = schema.service.address_of(request_path)

    async def _fetch(
        self,
        where: Any = None,
        select: Union[List[str], Dict[str, Any], None] = None,
        order_by: Optional[Dict[str, Any]] = None,
        skip: int = 0,
        take: Optional[int] = None,
        read_own_writes: bool = False,
    ) -> Dict[str, Any]:
        """A page, with all that the service tells of it."""
        order = {"$orderby": order_by} if order_by else {}
        text = self._filter({**(where or {}), **order}, read_own_writes)
        query = {"q": text, "f": ",".join(_selected(select)), "offset": skip, "limit": take}
        given = urlencode({name: value for name, value in query.items() if value not in ("", None)})
        return await self.service.send_request(f"{self.url}?{given}", decimals=self.decimals)

    async def _fetch_one(self, *which: Any, read_own_writes: bool) -> Any:
        items = (await self._fetch(*which, take=1, read_own_writes=read_own_writes))["items"]
        return items[0] if items else None

    async def _update(self, data: Any) -> Any:
        key = [data[name] for name in self._keys]
        # The address would be that of another document.
        if None in key:
            raise ValueError("The document has no value for a key field.")
        # As the service writes them: "true", and numbers without an exponent.
        address = ",".join(quote(part if isinstance(part, str) else _write(part).strip('"'), safe="") for part in key)
        # No address can end with nothing, "." or "..": such a key has a comma behind it.
        return await self.send_write("PUT", data, f"/{address}," if address in ("", ".", "..") else f"/{address}")

    async def _delete(self, where: Any, read_own_writes: bool) -> int:
        query = urlencode({"q": self._filter(whole(where), read_own_writes)})
        return (await self.send_write("DELETE", None, f"?{query}"))["itemsDeleted"]

    async def send_write(self, method: str, body: Any, rest: str = "") -> Any:
        """Stores or calls something, and remembers the transaction in which that has happened."""
        reply = await self.service.send_request(f"{self.url}{rest}", method, body, self.decimals)
        self.service.last_gtid = reply.get("_metadata", {}).get("gtid")
        return reply

    def _filter(self, where: Any, read_own_writes: bool) -> str:
        # It has the service wait until it knows of the last write.
        since = {"$asof": self.service.last_gtid} if read_own_writes and self.service.last_gtid else {}
        return _write(_with_null_tests({**where, **since}))


class KaloTask(Generic[Document]):
    """A routine that the service works on while nobody waits."""

    def __init__(
        self,
        routine: KaloBaseObject,
        result_of: Callable[[Any], Document],
        refresh_rate: float = 2.0,
        timeout: Optional[float] = None,
        progress: Optional[Callable[[Dict[str, Any]], None]] = None,
    ) -> None:
        """Both times are in seconds."""
        if refresh_rate < 0.5:
            raise ValueError("Refresh rate needs to be a number greater than or equal to 0.5 seconds.")
        self.id = ""
        self._routine = routine
        self._result_of = result_of
        self._refresh_rate = refresh_rate
        self._timeout = timeout
        self._progress = progress

    async def start(self, parameters: Any) -> "KaloTask[Document]":
        self.id = (await self._routine.send_write("POST", parameters or {}))["taskId"]
        return self

    async def kill(self) -> None:
        await self._routine.service.send_request(f"{self._routine.url}/{self.id}", "DELETE")

    async def watch(self) -> AsyncIterator[Dict[str, Any]]:
        """Tells of the task until it has ended."""
        status = ""
        while status not in ("COMPLETED", "ERROR", "CANCELLED"):
            if status:
                await asyncio.sleep(self._refresh_rate)
            url = f"{self._routine.url}/{self.id}"
            report = await self._routine.service.send_request(url, decimals=self._routine.decimals)
            status = report["status"]
            yield report

    async def result(self) -> Document:
        start = monotonic()
        async for report in self.watch():
            if report["status"] == "COMPLETED":
                return self._result_of(report["data"])
            if report["status"] in ("ERROR", "CANCELLED"):
                raise KaloError(report["message"])
            if self._timeout is not None and monotonic() - start > self._timeout:
                await self.kill()
                raise KaloError(f"The timeout of {self._timeout} seconds has been exceeded.")
            if self._progress and report["status"] != "SCHEDULED":
                self._progress(report)
        raise KaloError("The task has ended without a result.")


async def each(work: Callable[[Given], Awaitable[Document]], items: Iterable[Given]) -> List[Document]:
    """All at once. The results come in the order in which they are there."""
    return [await one for one in asyncio.as_completed([work(item) for item in items])]


def whole(where: Given) -> Given:
    """An empty filter would match documents that nobody meant."""
    if not where:
        raise ValueError("The filter is empty.")
    return where


class _Digits(float):
    """A number as it came: what is stored again must not lose any of its digits."""

    def __new__(cls, text: str) -> "_Digits":
        number = super().__new__(cls, text)
        number.text = text
        return number

    text: str


def _read(text: str, decimals: Iterable[str]) -> Any:
    def decimal(value: Any) -> Any:
        if isinstance(value, list):
            return [decimal(one) for one in value]
        is_number = isinstance(value, (int, float)) and not isinstance(value, bool)
        return Decimal(getattr(value, "text", value)) if is_number else value

    def record(members: List[Any]) -> Dict[str, Any]:
        return {name: decimal(value) if name in decimals else value for name, value in members}

    return json.loads(text, parse_float=_Digits, object_pairs_hook=record) if text else {}


def _write(value: Any) -> str:
    if isinstance(value, Decimal):
        return format(value, "f")
    if isinstance(value, _Digits):
        return value.text
    if isinstance(value, dict):
        return "{" + ",".join(f"{json.dumps(str(name))}:{_write(one)}" for name, one in value.items()) + "}"
    if isinstance(value, (list, tuple)):
        return "[" + ",".join(map(_write, value)) + "]"
    # Dates and times. The service knows the zone that they name.
    return json.dumps(value.isoformat() if hasattr(value, "isoformat") else value)


def _with_null_tests(value: Any, name: str = "") -> Any:
    """In a filter, None asks for fields without a value, and {"not": None} for those that have one."""
    if isinstance(value, (list, tuple)):
        return [_with_null_tests(one) for one in value]
    if isinstance(value, dict):
        if value.get("not", "") is None:
            return {"$notnull": None}
        return {member: _with_null_tests(one, member) for member, one in value.items()}
    return {"$null": None} if value is None and name not in ("$null", "$notnull") else value


def _selected(select: Union[List[str], Dict[str, Any], None]) -> List[str]:
    """The fields to include, or else those to leave out, with a "." between the levels."""
    if not isinstance(select, dict):
        return list(select or [])

    def leaves(path: str, wanted: Any) -> List[Any]:
        if not isinstance(wanted, dict):
            return [(path, wanted)]
        return [leaf for name, below in wanted.items() for leaf in leaves(f"{path}.{name}", below)]

    paths = [leaf for name, wanted in select.items() for leaf in leaves(name, wanted)]
    return [path for path, wanted in paths if wanted] or [f"!{path}" for path, _ in paths]


def _refusal(error: HTTPError) -> str:
    """The service's own words, where it has some."""
    try:
        return json.loads(error.read())["message"]
    except (KeyError, TypeError, ValueError):
        return f"{error.code}. {error.reason}"
