import { CheckState, type DialogRequest, type DialogResponseClosure } from "../../base";
import type { CheckListEntry, DialogValidation, DialogValues } from "../../controls";
import type { KaloAuthApp } from "../../messaging/shell/kalo-records";
import { entriesOf, Problems, textIn } from "./checks";
import { focused, form, grouped, groupTitle, jsonText, KaloDialog, lines, text } from "./form";

export interface KaloServiceDialogResult {
  servicePath: string;
  name: string;
  comments: string;
  isCurrent: boolean;
  enabled: boolean;
  published: boolean;
  /** As typed: JSON, or empty. */
  options: string;
  metadata: string;
  authPath: string;
  authCompletedUrlValidation: string;
  authCompletedUrl: string;
  authCompletedPageContent: string;
  protocols: string[];
  linkedAuthAppIds: string[];
}

export class KaloServiceDialog extends KaloDialog<KaloServiceDialogResult> {
  private apps: CheckListEntry[] = [];

  override get id(): string {
    return "kaloServiceDialog";
  }

  override show(request: DialogRequest): Promise<KaloServiceDialogResult | DialogResponseClosure> {
    return this.ask(request, () => this.dialogValues(request), this.processResults, {
      title: "Ostra REST Service",
    });
  }

  dialogValues({ parameters = {}, title, values = {} }: DialogRequest): DialogValues {
    const {
      authApps = [],
      init,
      linkedAuthApps = [],
    } = parameters as {
      authApps?: KaloAuthApp[];
      init?: boolean;
      linkedAuthApps?: KaloAuthApp[];
    };
    const usual = ["KALO", "Ostra"].find((name) => authApps.some((app) => app.name === name));
    this.apps = authApps.map(({ id = "", name = "" }) => {
      const isLinked = init ? name === usual : linkedAuthApps.some((app) => app.id === id);
      const checkState = isLinked ? CheckState.Checked : CheckState.Unchecked;
      return { data: { id, caption: name, checkState } };
    });
    const protocols = (values.protocols ?? []) as string[];
    return form(
      {
        caption: title,
        values: {
          servicePath: text(
            "REST Service Path",
            values.servicePath,
            3,
            "The URL context root of this service, has to start with / and needs to be unique.",
            focused,
          ),
          name: text(
            "REST Service Name",
            values.name,
            3,
            "The descriptive name of the REST service.",
          ),
          makeDefaultTitle: groupTitle("REST Service Flags", 2),
          enabled: grouped("Enabled", (values.enabled as boolean | undefined) ?? true, 2),
          makeDefault: grouped("Default", (values.isCurrent as boolean | undefined) ?? true, 2),
          published: grouped("Published", (values.published as boolean | undefined) ?? false, 2),
        },
      },
      {
        settingsSection: {
          caption: "Settings",
          values: {
            linkedAuthApps: {
              type: "checkList",
              caption: "Linked REST Authentication Apps",
              checkList: this.apps,
              horizontalSpan: 3,
              description:
                "Select one or more REST authentication app. This allows REST users of those applications to authenticate.",
            },
            comments: lines(
              "Comments",
              values.comments,
              4,
              5,
              "Comments to describe this REST Service.",
            ),
          },
        },
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("Options:", values.options),
            metadata: jsonText("Metadata:", values.metadata, 8, "Metadata settings in JSON format"),
          },
        },
        authSection: {
          caption: "Authentication Details",
          values: {
            authPath: text(
              "Authentication Path:",
              values.authPath,
              4,
              "The path used for authentication.",
            ),
            authCompletedUrl: text(
              "Redirection URL:",
              values.authCompletedUrl,
              4,
              "The authentication workflow will redirect to this URL after login.",
            ),
            authCompletedUrlValidation: text(
              "Redirection URL Validation:",
              values.authCompletedUrlValidation,
              4,
              "A regular expression to validate the /login?onCompletionRedirect parameter set by the app.",
            ),
            authCompletedPageContent: text(
              "Authentication Completed Page Content:",
              values.authCompletedPageContent,
              4,
              "If this field is set its content will replace the page content of the /completed page.",
              { multiLine: true },
            ),
          },
        },
        advancedSection: {
          caption: "Advanced",
          values: {
            protocols: {
              type: "choice",
              caption: "Supported Protocols",
              choices: ["HTTP", "HTTPS"],
              value: protocols.at(-1) ?? "HTTPS",
              horizontalSpan: 3,
              description: "The protocol the REST service is accessed on. HTTPS is preferred.",
            },
          },
        },
      },
    );
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    if (!closing) return { messages: {} };
    const entries = entriesOf(values);
    const { messages } = new Problems(entries)
      .path("servicePath", "The service path must not be empty.")
      .needs("name", "The service name must not be empty.")
      .json("options")
      .json("metadata");
    const path = textIn(entries, "servicePath");
    if (path.toLowerCase() === "/kalo") {
      messages.servicePath = `The request path \`${path}\` is reserved and cannot be used.`;
    }
    return { messages, requiredContexts: [] };
  }

  private readonly processResults = (
    entries: Record<string, unknown>,
  ): KaloServiceDialogResult => ({
    servicePath: textIn(entries, "servicePath"),
    name: textIn(entries, "name"),
    comments: textIn(entries, "comments"),
    isCurrent: Boolean(entries.makeDefault),
    enabled: Boolean(entries.enabled),
    published: Boolean(entries.published),
    options: textIn(entries, "options"),
    metadata: textIn(entries, "metadata"),
    authPath: textIn(entries, "authPath"),
    authCompletedUrlValidation: textIn(entries, "authCompletedUrlValidation"),
    authCompletedUrl: textIn(entries, "authCompletedUrl"),
    authCompletedPageContent: textIn(entries, "authCompletedPageContent"),
    protocols: [textIn(entries, "protocols")],
    linkedAuthAppIds: this.apps
      .filter(({ data }) => data.checkState === CheckState.Checked)
      .map(({ data }) => data.id),
  });
}
