import { ShellInterfaceCore } from "./core";
import { ShellInterfaceDbConnection } from "./db-connection";
import { ShellInterfaceDrav } from "./drav";
import { ShellInterfaceLegacy } from "./legacy";
import { ShellInterfaceModule } from "./modules";
import { ShellInterfaceTolm } from "./tolm";
import { ShellInterfaceUser } from "./users";

const families = {
  core: ShellInterfaceCore,
  users: ShellInterfaceUser,
  modules: ShellInterfaceModule,
  dbConnections: ShellInterfaceDbConnection,
  legacy: ShellInterfaceLegacy,
  tolm: ShellInterfaceTolm,
  drav: ShellInterfaceDrav,
};

type Families = { readonly [Name in keyof typeof families]: InstanceType<(typeof families)[Name]> };

/** The command families that need no module session, each made when it is first used. */
export const ShellInterface = {} as Families;

for (const [name, Family] of Object.entries(families)) {
  Object.defineProperty(ShellInterface, name, {
    configurable: true,
    enumerable: true,
    get() {
      const value = new Family();
      Object.defineProperty(ShellInterface, name, { value, configurable: true, enumerable: true });
      return value;
    },
  });
}
