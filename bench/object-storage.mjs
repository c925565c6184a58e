/*
 * Times the listing of a bucket with 20,000 objects and the upload of 200 files through a test
 * backend. The objects are written straight into the folder behind the bucket, and reading that
 * folder directly gives the listing something to be compared with. The upload also counts how
 * often the backend reports progress.
 */
import { mkdirSync, readdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { withModule } from "./shared/with-module.mjs";

/** Large buckets and many uploads in the backend, against the file system alone. */
export function run() {
  return withModule("/shell/lib/ostrash/testing/index.ts", measure);
}

const objectCount = 20_000;
const fileCount = 200;
/**
 * 4 times 2^20, which is 4,194,304 bytes.
 */
const fileSize = 4 << 20;

async function measure({ BackendClient }) {
  const backend = await BackendClient.start();
  try {
    const compartment_id = await backend.run("vesk.get.current_compartment_id");
    const place = { compartment_id, bucket_name: "backups", delimiter: "/" };
    // Asked once before the folder is filled and without a clock, so that work done only at the
    // first request stays out of the timed listing.
    await backend.run("vesk.list.bucket_objects", place);
    const bucket = join(backend.folder, "engines/ostra-buckets/harbour/backups");
    for (let number = 0; number < objectCount; number++) {
      writeFileSync(join(bucket, `object-${number}.txt`), "");
    }
    // Reads the names and then the details of each file, the least a listing by way of the file
    // system would do.
    const alone = await millisecondsOf(() => {
      for (const name of readdirSync(bucket)) statSync(join(bucket, name));
    });
    const listing = await millisecondsOf(() => backend.run("vesk.list.bucket_objects", place));

    const source = join(backend.folder, "source");
    mkdirSync(source);
    const files = Array.from({ length: fileCount }, (_, number) => join(source, `${number}.pdf`));
    for (const file of files) writeFileSync(file, Buffer.alloc(fileSize, "x"));
    let reports = 0;
    // The later bucket_name replaces "backups" from place, while the compartment and the delimiter
    // are kept.
    const args = { ...place, bucket_name: "documents", file_paths: files, prefix: "new/" };
    const upload = await millisecondsOf(() =>
      backend.run("vesk.create.bucket_objects", args, { onData: () => reports++ }),
    );
    return [
      {
        name: `listing ${objectCount} objects, against reading the folder`,
        value: listing,
        unit: "ms",
        ratio: listing / alone,
      },
      { name: `uploading ${fileCount} files of 4 MB`, value: upload, unit: "ms" },
      { name: "reports of progress for each file", value: reports / fileCount },
    ];
  } finally {
    await backend.close();
  }
}

/**
 * Takes plain and asynchronous work alike: awaiting the undefined of a plain function adds next to
 * nothing.
 */
async function millisecondsOf(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
