import { CdmEntityType, cdmEntityIcons, KaloDbObjectType } from "../../app";
import { KaloServiceAccess } from "../../base";
import { Assets, type IconOverlay } from "../../controls";
import type {
  KaloAuthApp,
  KaloDbObject,
  KaloRouter,
  KaloSchema,
  KaloService,
} from "../../messaging/shell/kalo-records";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { KaloRootEntry } from "../connections/tree/rest-service";
import type { EntryLook } from "./tree-rows";

const { file, kalo, overlay } = Assets;

const dot = (icon: string): IconOverlay => ({ icon, mask: overlay.statusDotMask });

/** Rows compare them one by one, so each is made once. */
const marks = {
  off: dot(overlay.statusDotRed),
  missing: dot(overlay.statusDotOrange),
  private: dot(overlay.private),
  lock: { icon: overlay.lock, mask: overlay.lockMask },
  link: { icon: overlay.link, mask: overlay.linkMask },
  live: { icon: overlay.live, mask: overlay.liveMask },
  disabled: { icon: overlay.disabled, mask: overlay.disabledMask },
  inDevelopment: { icon: overlay.inDevelopment, mask: overlay.inDevelopmentMask },
  update: { icon: overlay.updateAvailable, mask: overlay.updateAvailableMask },
};

type Mark = keyof typeof marks;

const objectIcons: Readonly<Record<string, string>> = {
  [KaloDbObjectType.Table]: kalo.dbObjectTableIcon,
  [KaloDbObjectType.View]: kalo.dbObjectViewIcon,
  [KaloDbObjectType.Procedure]: kalo.dbObjectProcedureIcon,
  [KaloDbObjectType.Function]: kalo.dbObjectFunctionIcon,
};

/** How something of a REST service looks: what it is, and who can use it. */
export function restLook(entry: CdmEntry): EntryLook {
  const { description: detail, type } = entry;
  const { details } = entry as CdmEntry & { details?: unknown };
  const isPrivate =
    access.has(type) && (details as KaloSchema).enabled === KaloServiceAccess.PrivateOnly;
  return {
    icon: iconOf(type, details) ?? cdmEntityIcons.get(type) ?? file.defaultIcon,
    overlays: marksOf(entry, details).map((mark) => marks[mark]),
    isDimmed: isPrivate,
    detail,
  };
}

/** What can be there for other parts of its service alone. */
const access: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.KaloDbObject,
  CdmEntityType.KaloSchema,
  CdmEntityType.KaloContentSet,
  CdmEntityType.KaloContentFile,
]);

function iconOf(type: CdmEntityType, details: unknown): string | undefined {
  if (type === CdmEntityType.KaloDbObject) {
    return objectIcons[(details as KaloDbObject).objectType] ?? file.defaultIcon;
  }
  const isCurrent = type === CdmEntityType.KaloService && (details as KaloService).isCurrent;
  return isCurrent ? kalo.serviceDefaultIcon : undefined;
}

function marksOf(entry: CdmEntry, details: unknown): Mark[] {
  switch (entry.type) {
    case CdmEntityType.KaloRoot: {
      const { serviceEnabled, showUpdateAvailable } = entry as KaloRootEntry;
      if (!serviceEnabled) return ["off"];
      return showUpdateAvailable ? ["update"] : [];
    }
    case CdmEntityType.KaloService: {
      const { enabled, inDevelopment, published } = details as KaloService;
      if (!enabled) return ["disabled"];
      if (inDevelopment) return ["inDevelopment"];
      return published ? ["live"] : [];
    }
    case CdmEntityType.KaloDbObject: {
      const { enabled, requiresAuth } = details as KaloDbObject;
      return accessMark(enabled) ?? (requiresAuth ? ["lock"] : []);
    }
    case CdmEntityType.KaloSchema:
    case CdmEntityType.KaloContentSet:
    case CdmEntityType.KaloContentFile: {
      const { enabled, requiresAuth } = details as KaloSchema;
      return requiresAuth ? ["lock"] : (accessMark(enabled) ?? []);
    }
    case CdmEntityType.KaloAuthApp:
      return (details as KaloAuthApp).enabled ? [] : ["off"];
    case CdmEntityType.KaloServiceAuthApp:
      return (details as KaloAuthApp).enabled ? ["link"] : ["link", "off"];
    case CdmEntityType.KaloRouter: {
      const { requiresUpgrade } = entry as CdmEntry & { requiresUpgrade?: boolean };
      if (requiresUpgrade) return ["off"];
      return (details as KaloRouter).active ? [] : ["missing"];
    }
    case CdmEntityType.KaloRouterService:
      return ["link"];
    default:
      return [];
  }
}

function accessMark(enabled: KaloServiceAccess): Mark[] | undefined {
  if (enabled === KaloServiceAccess.Disabled) return ["off"];
  return enabled === KaloServiceAccess.PrivateOnly ? ["private"] : undefined;
}
