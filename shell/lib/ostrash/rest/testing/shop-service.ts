import { BackendClient, TestConnection } from "../../testing";
import { portDistance } from "../http/lending";
import { tableName } from "../metadata/tables";

/** A REST service /api whose REST schema /shop offers the schema "shop". Nothing is published in it yet. */
export async function startShopService(...how: Parameters<typeof BackendClient.start>) {
  // Exported code waits only seconds, which the first session can take on a busy machine.
  AbortSignal.timeout = () => new AbortController().signal;
  const backend = await BackendClient.start(...how);
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root", schema: "shop" };
  const root = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  await root.run("kalo.configure", { enable_kalo: true });
  // At the usual one, services of other tests could take its place while this one starts anew.
  // Workers that run at once have numbers beside each other, and those of another run another parent.
  const number = process.ppid + Number(process.env.VITEST_WORKER_ID);
  const port = 8699 + portDistance * (number % 45);
  await root.execute(`UPDATE ${tableName("config")} SET port = ${port}`);
  const service = { url_context_root: "/api", name: "Api", enabled: 1 };
  const { host_ctx: url, id: serviceId } = await root.run("kalo.add.service", service);
  const schema = { service_id: serviceId, schema_name: "shop", request_path: "/shop", enabled: 1 };
  const schemaId: string = await root.run("kalo.add.schema", schema);
  return { backend, root, url: url as string, serviceId: serviceId as string, schemaId };
}
