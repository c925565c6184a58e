/*
 * Renders sample controls for forms: two dialogs, number, file and search fields, and result
 * lines. The buttons open the dialogs through refs, handing over content that is built at the
 * moment of the click. One value dialog serves two different forms, so the validator passed to it
 * has to cope with both. The first number field and the first search field are driven by the
 * section's state: each change is written to the state and comes back as a property with the next
 * render.
 */
import { Component, createRef, type ReactNode } from "react";
import { CheckState, CommonDialogValueOption, MessageType } from "../../base";
import { Button } from "../button";
import type { DialogSection, DialogValidation, DialogValues } from "../dialogs/dialog-values";
import { PasswordDialog } from "../dialogs/password-dialog";
import { ValueEditDialog } from "../dialogs/value-edit-dialog";
import { FileSelector } from "../file-selector";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { ResultStatus } from "../result-status";
import { Search, type SearchValues } from "../search";
import { Toolbar } from "../toolbar";
import { UpDown } from "../up-down";
import { Specimen } from "./gallery";

/**
 * The gallery prints this as the heading above the section. It finds both exports by name, and the
 * type given to the glob import is not checked against the module, so a renamed export would
 * arrive there as undefined. The number at the start of the file name decides the place in the
 * gallery, as the files are sorted by path.
 */
export const title = "Forms";

export class Section extends Component {
  /**
   * The cast widens the search entry to the full type, so that the handler can store whatever set
   * of values the control reports, not just the two named here.
   */
  override state = { search: { value: "customer", matchCase: true } as SearchValues, port: 3306 };

  /**
   * Both dialogs stay mounted and are opened by calling show on the instance. The refs are null
   * until the first render is committed, hence the optional calls in the click handlers.
   */
  private readonly formRef = createRef<ValueEditDialog>();
  private readonly passwordRef = createRef<PasswordDialog>();

  override render(): ReactNode {
    const { port, search } = this.state;

    // The escape sequences in the password description are the ANSI codes for bold (1) and reset
    // (0), so just the word between them is emphasized. The port in the state belongs to the
    // number field alone; the port in the connection form is a separate value that merely starts
    // with the same 3306. Controls without a change handler, such as the disabled number field and
    // the second search field, report nothing back to this section.
    return (
      <>
        <Specimen title="Value edit dialog">
          <Button
            id="form"
            caption="Edit connection…"
            onClick={() =>
              this.formRef.current?.show(connectionForm(), {
                title: "Database Connection",
                heading: "Connection to the warehouse",
                description: ["Changes take effect with the next connection."],
              })
            }
          />
          <Button
            id="field"
            caption="Edit field…"
            onClick={() =>
              this.formRef.current?.show(fieldForm(), { title: "Database Field Editor" })
            }
          />
          <ValueEditDialog
            ref={this.formRef}
            advancedActionCaption="Show Advanced Options"
            onValidate={checkForm}
          />
        </Specimen>
        <Specimen title="Password dialog">
          <Button
            id="password"
            caption="New user…"
            onClick={() =>
              this.passwordRef.current?.show({
                requestId: "1",
                caption: "Password of the New User",
                description: ["The password is stored \x1b[1mencrypted\x1b[0m."],
                service: "ada@db.example.com:3306",
                user: "ada",
                confirmPassword: true,
              })
            }
          />
          <PasswordDialog ref={this.passwordRef} />
        </Specimen>
        <Specimen title="Number">
          <UpDown
            value={port}
            max={65535}
            style={{ width: 120 }}
            onChange={(value) => this.setState({ port: value })}
          />
          <UpDown value={5} disabled style={{ width: 120 }} />
        </Specimen>
        <Specimen title="File">
          <FileSelector placeholder="Path of the database file" style={{ width: 320 }} />
        </Specimen>
        <Specimen title="Search">
          <Search
            style={{ width: 320 }}
            leadingIcon={IconGlyph.Search}
            result="3 of 12"
            values={search}
            buttons={{ matchCase: true, matchWholeWord: true, useRegExp: true, clearAll: true }}
            onChange={(_event, _props, values) => this.setState({ search: values })}
          />
          <Search style={{ width: 200 }} />
        </Specimen>
        <Specimen title="Result status">
          <div style={{ width: "100%" }}>
            <ResultStatus statusInfo={{ text: "OK, 200 records retrieved in 12.5ms" }}>
              <Toolbar dropShadow={false}>
                <Button imageOnly>
                  <Icon src={IconGlyph.Edit} />
                </Button>
                <Button imageOnly disabled>
                  <Icon src={IconGlyph.Check} />
                </Button>
              </Toolbar>
            </ResultStatus>
            <ResultStatus
              statusInfo={{ type: MessageType.Error, text: "Table 'shop.custmer' doesn't exist" }}
            />
          </div>
        </Specimen>
      </>
    );
  }
}

/**
 * Answers with messages keyed by the id of the value they belong to, here "caption" in the
 * "general" section. The dialog uses this function for the field form too. That form has no
 * "general" section, so the lookup gives undefined, the comparison fails and no message is
 * produced.
 */
function checkForm(_closing: boolean, { sections }: DialogValues): DialogValidation {
  const messages: DialogValidation["messages"] = {};
  // Strict comparison with the empty string: the initial "Warehouse" passes, a cleared field is
  // reported, and a name made of a single space still passes because nothing is trimmed. The
  // optional chain covers a missing section, but a "general" section without a caption value would
  // throw here.
  if (sections.get("general")?.values.caption.value === "") {
    messages.caption = "Give the connection a name.";
  }
  // The result has a messages object even when there is nothing to report; it is then empty.
  return { messages };
}

/**
 * Builds a new map with new value objects on every call, so each click on the button starts again
 * from the values written here instead of sharing objects with an earlier call.
 */
function connectionForm(): DialogValues {
  const { Grouped, NewGroup } = CommonDialogValueOption;

  // Some strings here must agree with each other. The relations of "accounts" map the row fields
  // caption and role to the ids accountName and accountRole, which are the two text values right
  // after it; renaming one side alone breaks the link. "basic", "options" and "advanced" carry the
  // same group name, while "general" has none. In the check list the index decides the state: shop
  // (0) and archive (1) start checked, the four from sys (2) on start unchecked.
  return {
    id: "connectionForm",
    sections: new Map<string, DialogSection>([
      [
        "general",
        {
          caption: "General",
          values: {
            caption: {
              type: "text",
              caption: "Caption",
              value: "Warehouse",
              options: [CommonDialogValueOption.AutoFocus],
            },
            type: {
              type: "choice",
              caption: "Database Type",
              value: "Ostra",
              choices: ["Ostra", "Sqlite"],
            },
            note: {
              type: "text",
              caption: "Description",
              multiLine: true,
              multiLineCount: 2,
              horizontalSpan: 8,
              placeholder: "What this connection is for",
            },
          },
        },
      ],
      [
        "basic",
        {
          caption: "Basic",
          groupName: "details",
          values: {
            host: { type: "text", caption: "Host Name or IP Address", value: "db.example.com" },
            port: {
              type: "number",
              caption: "Port",
              value: 3306,
              min: 1,
              max: 65535,
              horizontalSpan: 2,
            },
            timeout: {
              type: "number",
              caption: "Time-out",
              placeholder: 30,
              horizontalSpan: 2,
              description: "In seconds.",
            },
            socket: { type: "resource", caption: "Socket", placeholder: "/tmp/ostra.sock" },
            schema: {
              type: "text",
              caption: "Default Schema",
              value: "Loading...",
              showLoading: true,
              captionAction: { icon: IconGlyph.Refresh, tooltip: "Load the schemas" },
            },
            flags: {
              type: "description",
              caption: "When it is opened",
              options: [Grouped, NewGroup],
              horizontalSpan: 8,
            },
            readOnly: { type: "boolean", caption: "Only read", value: true, options: [Grouped] },
            compress: { type: "boolean", caption: "Compress the traffic", options: [Grouped] },
            more: { type: "separator", caption: "SQL Mode", collapsible: true, expanded: true },
            mode: {
              type: "set",
              caption: "Modes",
              tagSet: ["ansi_quotes", "strict", "no_zero_date"],
              value: ["strict"],
              horizontalSpan: 8,
            },
          },
        },
      ],
      [
        "options",
        {
          caption: "Options",
          groupName: "details",
          values: {
            options: {
              type: "matrix",
              caption: "Connection Attributes",
              value: { program_name: "davenloft", team: "warehouse" },
              horizontalSpan: 8,
            },
            schemas: {
              type: "checkList",
              caption: "Schemas to show",
              horizontalSpan: 4,
              checkList: ["shop", "archive", "sys", "accounts", "test", "tmp"].map(
                (name, index) => ({
                  data: {
                    id: name,
                    caption: name,
                    checkState: index < 2 ? CheckState.Checked : CheckState.Unchecked,
                  },
                }),
              ),
            },
            accounts: {
              type: "relation",
              caption: "Accounts",
              horizontalSpan: 4,
              value: [
                { id: 1, caption: "ada", role: "owner" },
                { id: 2, caption: "grace", role: "reader" },
                { id: 3, caption: "new", role: "" },
              ],
              relations: { caption: "accountName", role: "accountRole" },
            },
            accountName: { type: "text", caption: "Name" },
            accountRole: { type: "text", caption: "Role" },
          },
        },
      ],
      [
        "advanced",
        {
          caption: "Advanced",
          groupName: "details",
          contexts: ["advanced"],
          values: {
            about: { type: "description", value: "Nothing to see yet.", horizontalSpan: 8 },
            test: { type: "button", value: "Test Connection", icon: IconGlyph.Debug },
          },
        },
      ],
    ]),
  };
}

function fieldForm(): DialogValues {
  // Both pages name their single value "value". They do not collide, since values are kept per
  // section and the sections have different keys in the map. The shared group name puts both into
  // one group.
  const page = (caption: string, value: string): DialogSection => ({
    caption,
    groupName: "editors",
    expand: true,
    values: {
      value: { type: "text", caption: "Value", multiLine: true, value, horizontalSpan: 8 },
    },
  });

  // The repeated string gives 60 lines of 12 characters each, line break included, 720 in all,
  // which is enough to try out a long text. The JSON page receives its content as a plain string
  // as well; nothing is parsed here.
  return {
    id: "fieldForm",
    sections: new Map([
      ["text", page("Text", "A long text\n".repeat(60))],
      ["json", page("JSON", '{ "answer": 42 }')],
    ]),
  };
}
