// The last module session is known while the trace is on.
ws.tokens.connectionId = 1;

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "gui.sqlEditor.start_session",
  args: {},
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "gui.sqlEditor.open_connection",
  args: { db_connection_id: ws.tokens.connectionId, module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "kalo.status",
  args: { module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "kalo.configure",
  args: { module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "kalo.list.services",
  args: { module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "kalo.list.schemas",
  args: { service_id: "0x01", module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "kalo.list.db_objects",
  args: { schema_id: "0x01", module_session_id: ws.lastModuleSessionId },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "gui.shell.start_session",
  args: {
    db_connection_id: ws.tokens.connectionId,
    shell_args: ["util", "dump-schemas", "shop", "--output-url=/tmp/shop-dump"],
  },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "gui.shell.start_session",
  args: { db_connection_id: ws.tokens.connectionId, shell_args: ["--", "kalo", "configure"] },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "gui.shell.start_session",
  args: { db_connection_id: ws.tokens.connectionId, shell_args: ["--", "kalo", "add", "service"] },
});
