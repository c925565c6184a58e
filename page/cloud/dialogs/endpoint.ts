import { appParameters, CommonDialogValueOption } from "../../base";
import { type CloudForm, chosenShape, type FormRecord } from "./form-dialog";

const { AutoFocus, Grouped } = CommonDialogValueOption;

/** A router on a new compute instance, through which a database system can be reached. */
export const endpointForm: CloudForm = {
  id: "veskEndpointDialog",
  sections: ({ parameters, values }) => {
    const { cpuCount, instanceName, memorySize, ostraUserName, ostraUserPassword, shapeName } =
      (values ?? {}) as Partial<Record<string, string>> & {
        cpuCount?: number;
        memorySize?: number;
      };
    const shapes = parameters?.shapes as string[];
    return {
      mainSection: {
        values: {
          instanceName: {
            type: "text",
            caption: "Compute Instance Name:",
            description: "The name of the compute instance.",
            value: instanceName,
            horizontalSpan: 3,
            options: [AutoFocus],
          },
          shapeName: {
            type: "choice",
            caption: "Compute Shape",
            description: "The shape of the compute instance to use.",
            choices: shapes,
            value: chosenShape(shapes, shapeName),
            horizontalSpan: 3,
          },
          cpuCount: {
            type: "number",
            caption: "NCPUs ",
            description: "Number of NCPUs.",
            value: cpuCount,
            horizontalSpan: 1,
          },
          memorySize: {
            type: "number",
            caption: "Memory",
            description: "Memory Size (in GB).",
            value: memorySize,
            horizontalSpan: 1,
          },
          ostraUserName: {
            type: "text",
            caption: "Ostra User Name",
            description: "Used for bootstrapping.",
            value: ostraUserName,
            horizontalSpan: 3,
          },
          ostraUserPassword: {
            type: "text",
            obfuscated: true,
            caption: "Ostra Password",
            description: "Used for bootstrapping.",
            value: ostraUserPassword,
            horizontalSpan: 2,
          },
          createDbConnection: {
            type: "boolean",
            caption: appParameters.embedded ? "Ostra Davenloft" : "Ostra Vurar AVO",
            label: "Create DB Connection",
            description: "Create a DB Connection using this endpoint.",
            value: true,
            horizontalSpan: 3,
          },
          domainName: {
            type: "text",
            caption: "Domain Name",
            description: "NOTE: The corresponding DNS A record needs to be created manually.",
            value: "",
            horizontalSpan: 3,
          },
          publicIp: {
            type: "boolean",
            caption: "Public IP",
            label: "Assign Public IP",
            description: "Assign a public IP Address.",
            value: true,
            horizontalSpan: 2,
          },
          sslCertificate: {
            type: "boolean",
            caption: "SSL Certificate",
            label: "Create SSL Certificate",
            description: "Create a SSL certificate for this instance. ",
            value: true,
            horizontalSpan: 3,
          },
        },
      },
      featuresSection: {
        caption: "Features",
        groupName: "features",
        values: {
          portForwarding: {
            type: "boolean",
            caption: "Ostra Port Forwarding",
            description: "Enable Ostra TCP port forwarding on the public endpoint.",
            value: true,
            horizontalSpan: 4,
            options: [Grouped],
          },
          kalo: {
            type: "boolean",
            caption: "Ostra REST Service",
            description: "Enable the Ostra REST Service and serve Kalo REST endpoints.",
            value: true,
            horizontalSpan: 4,
            options: [Grouped],
          },
        },
      },
      kaloSection: {
        caption: "Ostra REST Service Settings",
        groupName: "features",
        values: {
          jwtSecret: {
            type: "text",
            obfuscated: true,
            caption: "Kalo JWT Secret:",
            description: "The same secret needs to be used on all instances.",
            value: "",
            horizontalSpan: 4,
          },
        },
      },
    };
  },
  problems: (record) => {
    const found = rules.filter(([, isBroken]) => isBroken(record));
    return Object.fromEntries(found.map(([key, , message]) => [key, message]));
  },
  answer: [
    "instanceName",
    "shapeName",
    "cpuCount",
    "memorySize",
    "ostraUserName",
    "ostraUserPassword",
    "createDbConnection",
    "publicIp",
    "domainName",
    "sslCertificate",
    "portForwarding",
    "kalo",
    "jwtSecret",
  ],
};

const isOutside = (value: unknown, most: number) =>
  typeof value === "number" && (value < 1 || value > most);

/** A later message replaces an earlier one of the same field. */
const rules: ReadonlyArray<
  readonly [key: string, isBroken: (record: FormRecord) => boolean, message: string]
> = [
  ["instanceName", ({ instanceName }) => !instanceName, "The instance name must be specified."],
  [
    "cpuCount",
    ({ cpuCount }) => isOutside(cpuCount, 512),
    "The number of CPUs must be between 1 and 512.",
  ],
  [
    "memorySize",
    ({ memorySize }) => isOutside(memorySize, 1024),
    "The memory size must be between 1 and 1024 GB.",
  ],
  [
    "ostraUserName",
    ({ ostraUserName }) => !ostraUserName,
    "The Ostra user name must be specified.",
  ],
  [
    "ostraUserPassword",
    ({ ostraUserPassword }) => !ostraUserPassword,
    "The Ostra password must be specified.",
  ],
  [
    "portForwarding",
    ({ kalo, portForwarding }) => !portForwarding && !kalo,
    "At least one feature needs to be selected.",
  ],
  [
    "sslCertificate",
    ({ kalo, sslCertificate }) => Boolean(sslCertificate) && !kalo,
    "The Kalo feature needs to be enabled.",
  ],
  [
    "domainName",
    ({ domainName }) => !String(domainName ?? "").includes("."),
    "A valid domain name needs at least one dot.",
  ],
  [
    "domainName",
    ({ domainName, publicIp }) => Boolean(domainName) && !publicIp,
    "A public IP needs to be assigned.",
  ],
  [
    "sslCertificate",
    ({ publicIp, sslCertificate }) => Boolean(sslCertificate) && !publicIp,
    "A public IP needs to be assigned.",
  ],
  [
    "sslCertificate",
    ({ domainName, sslCertificate }) => Boolean(sslCertificate) && !domainName,
    "A domain name needs to be assigned.",
  ],
  [
    "createDbConnection",
    ({ createDbConnection, portForwarding }) => Boolean(createDbConnection) && !portForwarding,
    "The Port Forwarding feature needs to be enabled.",
  ],
];
