import { KaloServiceAccess } from "../../base";
import type {
  KaloRouter,
  KaloRouterService,
  KaloService,
} from "../../messaging/shell/kalo-records";

export function serviceStatus({
  enabled,
  inDevelopment,
  published,
}: Pick<KaloService, "enabled" | "inDevelopment" | "published">): string {
  if (!enabled) return "Disabled";
  if (inDevelopment?.developers) return `In Development [${inDevelopment.developers.join(",")}]`;
  return published ? "Published" : "Unpublished";
}

export function routerServiceStatus(
  { inDevelopment, published }: KaloRouterService,
  isDebugged: boolean,
): string {
  const status = inDevelopment?.developers
    ? "In Development"
    : published
      ? "Published"
      : "Unpublished";
  return isDebugged ? `${status} Debug` : status;
}

export function routerVersion({ options, version }: KaloRouter): string {
  return options?.developer ? `[${options.developer}] ${version}` : version;
}

export const isPrivate = ({ enabled }: { enabled: KaloServiceAccess }) =>
  enabled === KaloServiceAccess.PrivateOnly;
