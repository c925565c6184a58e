/**
 * The cloud as everybody finds it at first. Nothing reaches a real one, so the client looks into
 * these accounts. What users change is laid over them, see `CloudAccounts`.
 */
export const sampleAccounts: readonly SampleAccount[] = [
  {
    profile: "DEFAULT",
    region: "nimbra-west-1",
    tenancy: "harbour",
    currentCompartment: "Development",
    root: {
      name: "harbour",
      description: "The root compartment of the tenancy",
      compartments: [
        {
          name: "Development",
          description: "Everything the shop's developers try out",
          compartments: [{ name: "Web Shop", description: "Web servers of the shop" }],
          dbSystems: [
            {
              name: "shop-main",
              description: "The shop's data",
              state: "ACTIVE",
              clusters: true,
              vantorCluster: { cluster_size: 2, lifecycle_state: "ACTIVE" },
            },
            {
              name: "reporting",
              description: "Figures of the month, started when they are needed",
              state: "INACTIVE",
              clusters: true,
            },
          ],
          bastions: [{ name: "shop-bastion" }],
          loadBalancers: [{ name: "shop-balancer" }],
          computeInstances: [{ name: "shop-web" }, {}],
          buckets: ["backups", "documents"],
          networks: [{ name: "shop-network", subnets: ["applications", "public"] }],
        },
        {
          name: "Production",
          description: "What customers see",
          dbSystems: [{ name: "shop-live", description: "The shop's live data", state: "ACTIVE" }],
        },
        {
          name: "Audit",
          description: "Logs that only auditors may read",
          refuses: ["dbSystems", "buckets"],
          computeInstances: [{ name: "log-keeper" }],
        },
      ],
    },
  },
  {
    profile: "TRAINING",
    region: "nimbra-north-1",
    tenancy: "harbour-training",
    currentCompartment: "harbour-training",
    root: {
      name: "harbour-training",
      description: "The root compartment of the tenancy",
      compartments: [{ name: "Course", description: "For the participants of a course" }],
      dbSystems: [{ name: "exercises", description: "Tables to practise with", state: "ACTIVE" }],
      buckets: ["handouts"],
    },
  },
  {
    profile: "ARCHIVE",
    region: "nimbra-west-1",
    tenancy: "harbour-archive",
    root: {
      name: "harbour-archive",
      description: "The root compartment of the tenancy",
      compartments: [{ name: "Former Years", description: "", buckets: ["accounts"] }],
      buckets: ["contracts"],
    },
  },
];

/** What the buckets hold at first, by tenancy and bucket. */
export const sampleObjects: Readonly<Record<string, Record<string, Record<string, string>>>> = {
  harbour: {
    documents: {
      "returns.txt":
        "Returns\n\nCustomers may send goods back within 30 days. The shop pays the postage when the parcel arrived damaged.\n\nA refund takes three working days.\n",
      "shipping/prices.txt":
        "Shipping prices\n\nParcels up to 2 kg cost 4.90, parcels up to 10 kg cost 7.90.\n\nOrders above 50.00 are sent without a charge.\n",
      "shipping/countries.html":
        "<html><body><h1>Countries</h1><p>Parcels go to all neighbouring countries within five days.</p><p>Islands take two days more.</p></body></html>\n",
      "manuals/coffee-maker.txt":
        "Coffee maker\n\nFill the tank with cold water before switching the coffee maker on.\n\nClean the filter once a week.\n",
    },
  },
  "harbour-training": {
    handouts: { "welcome.txt": "Welcome\n\nThe course begins at nine o'clock.\n" },
  },
  "harbour-archive": {
    contracts: { "lease.txt": "Lease\n\nThe warehouse is leased for ten years.\n" },
  },
};

export interface SampleAccount {
  profile: string;
  region: string;
  tenancy: string;
  /** Its name; the names of compartments differ within an account. */
  currentCompartment?: string;
  root: SampleCompartment;
}

export type ResourceKind =
  | "dbSystems"
  | "bastions"
  | "loadBalancers"
  | "computeInstances"
  | "buckets"
  | "networks"
  | "subnets";

export interface SampleCompartment {
  name: string;
  description: string;
  compartments?: readonly SampleCompartment[];
  dbSystems?: readonly SampleDbSystem[];
  bastions?: readonly { name: string }[];
  loadBalancers?: readonly { name: string }[];
  computeInstances?: readonly { name?: string }[];
  buckets?: readonly string[];
  networks?: readonly { name: string; subnets: readonly string[] }[];
  /** Lists that the account has no right to see. */
  refuses?: readonly ResourceKind[];
}

export interface SampleDbSystem {
  name: string;
  description: string;
  state: "ACTIVE" | "INACTIVE";
  /** Whether it can have a cluster for analytics. */
  clusters?: boolean;
  vantorCluster?: { cluster_size: number; lifecycle_state: string };
}
