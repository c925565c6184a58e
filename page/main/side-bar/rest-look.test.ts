import { expect, it } from "vitest";
import { CdmEntityType } from "../../app";
import { Assets } from "../../controls";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { connectionLook } from "./connection-look";

const { kalo, overlay } = Assets;
const { KaloAuthApp, KaloDbObject, KaloRoot, KaloSchema, KaloService } = CdmEntityType;
const [off, privately] = [overlay.statusDotRed, overlay.private];

it.each([
  [KaloRoot, { serviceEnabled: false }, [off]],
  [KaloService, { details: { enabled: 1, published: 1, isCurrent: 1 } }, [overlay.live]],
  [KaloService, { details: { enabled: 0, published: 1 } }, [overlay.disabled]],
  [KaloSchema, { details: { enabled: 2, requiresAuth: 1 } }, [overlay.lock]],
  [KaloSchema, { details: { enabled: 2, requiresAuth: 0 } }, [privately]],
  [KaloDbObject, { details: { enabled: 2, requiresAuth: 1, objectType: "VIEW" } }, [privately]],
  [KaloAuthApp, { details: { enabled: false } }, [off]],
])("marks who can use an entry of kind %i with %j", (type, fields, marks) => {
  const look = connectionLook({ type, ...fields } as unknown as CdmEntry);
  expect(look.overlays?.map(({ icon }) => icon)).toEqual(marks);
  const details = "details" in fields ? fields.details : undefined;
  expect(look.isDimmed).toBe(details?.enabled === 2);
  expect(look.icon === kalo.serviceDefaultIcon).toBe(
    details !== undefined && "isCurrent" in details,
  );
});
