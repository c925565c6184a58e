import { statSync } from "node:fs";
import { type Bucket, Buckets, objectName } from "../cloud/buckets";
import { notFound } from "../cloud/refusals";
import type { Request } from "../request";
import { userPath } from "../user-path";
import { type CloudCall, inCloud } from "./cloud";
import type { CommandFamily } from "./command";

/** How often the page hears of a large file. */
const reportsPerFile = 50;

/** Objects that are being written, so that no two uploads take one name. */
const underWay = new Set<string>();

/** Buckets with files, in the compartments of the cloud. */
export const objectStorage = {
  "list.buckets": inCloud(({ cloud, profile, args }) =>
    cloud.list(profile, args.text("compartment_id"), "buckets"),
  ),
  "list.bucket_objects": inCloud((call) => {
    const { args } = call;
    const bucket = bucketOf(call);
    const name = args.optionalText("name");
    if (name) return { prefixes: [], objects: matching(bucket, name) };
    const prefix = args.optionalText("prefix");
    if (args.optionalText("delimiter") === "/") return bucket.level(prefix);
    return { prefixes: [], objects: bucket.objects(prefix) };
  }),
  "create.bucket_objects": inCloud(async (call) => {
    const { args, profile, request } = call;
    const bucket = bucketOf(call);
    const place = `${profile.namespace}/${args.text("bucket_name")}/`;
    const prefix = args.optionalText("prefix") ?? "";
    const taken: string[] = [];
    try {
      for (const path of new Set(args.list("file_paths").map(String))) {
        const name = objectName(prefix, path, args.any("fix_extension") === true);
        try {
          if (underWay.has(place + name)) {
            throw new Error(`Another file is being uploaded as "${name}".`);
          }
          underWay.add(place + name);
          taken.push(place + name);
          await upload(bucket, name, path, request);
        } catch (error) {
          request.send({ data: { file_path: path, error: (error as Error).message } });
        }
      }
    } finally {
      for (const name of taken) underWay.delete(name);
    }
  }),
  "delete.bucket_object": inCloud((call) => {
    const bucket = bucketOf(call);
    const name = call.args.text("name");
    if (name.endsWith("*")) bucket.removeAll(name.slice(0, -1));
    else bucket.remove(name);
  }),
} satisfies Partial<CommandFamily<"vesk">>;

function bucketOf({
  cloud,
  profile,
  args,
  context,
}: CloudCall<"bucket_name" | "compartment_id">): Bucket {
  const name = args.text("bucket_name");
  const compartmentId =
    args.optionalText("compartment_id") || cloud.currentCompartmentId(profile) || profile.tenancy;
  const found = cloud.list(profile, compartmentId, "buckets").some((one) => one.name === name);
  if (!found) throw notFound();
  return new Buckets(context.sessions.dataFolder("Ostra")).open(profile.namespace, name);
}

function matching(bucket: Bucket, name: string) {
  if (name.endsWith("*")) return bucket.objects(name.slice(0, -1));
  return bucket.objects(name).filter((one) => one.name === name);
}

async function upload(bucket: Bucket, name: string, path: string, request: Request) {
  const file = userPath(path);
  const stats = statSync(file, { throwIfNoEntry: false });
  if (!stats?.isFile()) throw new Error(`There is no file "${path}".`);
  const { size } = stats;
  let sent = 0;
  let reported = 0;
  const report = () => {
    const data = { file_path: path, total_file_size: size, bytes_uploaded: sent - reported };
    request.send({ data });
    reported = sent;
  };
  await bucket.put(name, file, (count) => {
    sent += count;
    // The last one waits until the object is there.
    if (sent < size && sent - reported >= size / reportsPerFile) report();
  });
  report();
}
