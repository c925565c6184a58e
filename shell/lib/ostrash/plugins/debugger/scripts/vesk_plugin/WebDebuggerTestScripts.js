await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "vesk.list.config_profiles",
  args: {},
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "vesk.list.compartments",
  args: { config_profile: "DEFAULT" },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "vesk.list.db_systems",
  args: { config_profile: "DEFAULT", compartment_id: "ocid1.compartment.example" },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "vesk.list.bastions",
  args: { config_profile: "DEFAULT", compartment_id: "ocid1.compartment.example" },
});

await ws.send({
  request_id: ws.generateRequestId(),
  request: "execute",
  command: "vesk.get.db_system_configuration",
  args: { config_profile: "DEFAULT", shape_name: "Ostra.2" },
});
