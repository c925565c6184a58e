import {
  base64ToBytes,
  bufferToBase64,
  CommonDialogValueOption,
  DataType,
  type DialogRequest,
  DialogResponseClosure,
  HexGrouping,
} from "../../../base";
import {
  AwaitableValueEditDialog,
  type DialogSection,
  type DialogValidation,
  type DialogValue,
  type DialogValues,
  Image,
} from "../../../controls";
import { isLongText } from "../grid/cell-texts";
import { withFormerLineBreaks } from "../grid/typed-values";
import { HexEditor } from "./hex-editor";

export interface FieldValue {
  dataType: DataType;
  /** Bytes as base-64 text. */
  value?: string;
  isReadOnly?: boolean;
}

const imageTypes = [
  DataType.Blob,
  DataType.MediumBlob,
  DataType.LongBlob,
  DataType.Binary,
  DataType.Varbinary,
];

/** The first bytes of pictures, as base-64 text. */
const imageSignatures = { "image/png": "iVBORw0KGg", "image/jpeg": "/9j/" };

/** Shows one value of a result as a text, as bytes and as what else it may be. */
export class FieldEditor extends AwaitableValueEditDialog {
  override get id(): string {
    return "fieldEditor";
  }

  override async show(request: DialogRequest): Promise<FieldValue | DialogResponseClosure> {
    const field = request.parameters as unknown as FieldValue;
    // Once: long values take their time.
    const bytes = base64ToBytes(field.value ?? "");
    const shown = textOf(bytes);
    const bytesOf = (typed: string) =>
      typed === shown.text
        ? bytes
        : new TextEncoder().encode(withFormerLineBreaks(typed, shown.text));
    const { closure, values } = await this.doShow(() => this.dialogValues(field, bytesOf, shown), {
      title: "Database Field Editor",
    });
    if (closure !== DialogResponseClosure.Accept) return DialogResponseClosure.Cancel;
    const text = typedText(values);
    if (shown.unchangeable || text === shown.text) return field;
    return { ...field, value: bufferToBase64(bytesOf(text)) };
  }

  protected override validateInput(_closing: boolean, values: DialogValues): DialogValidation {
    // It would arrive as another character.
    const isWhole = typedText(values).isWellFormed();
    return { messages: isWhole ? {} : { text: "The text holds half a character." } };
  }

  private dialogValues(
    { dataType, isReadOnly, value = "" }: FieldValue,
    bytesOf: (typed: string) => Uint8Array<ArrayBuffer>,
    { text, unchangeable }: ShownText,
  ): DialogValues {
    let latest = text;
    const textValue = (twin: string): DialogValue => ({
      type: "text",
      caption: "Value",
      multiLine: true,
      multiLineCount: 18,
      value: unchangeable ? text.slice(0, enoughToSee).toWellFormed() : text,
      options: unchangeable || isReadOnly ? [CommonDialogValueOption.ReadOnly] : [],
      description: unchangeable,
      onChange: (typed, dialog) => {
        latest = typed;
        dialog.updateInputValue(typed, twin);
      },
    });
    const sections: [string, DialogSection][] = [
      ["textSection", section("Text", { text: textValue("json") })],
      [
        "hexSection",
        section("Binary", {
          bytes: {
            type: "custom",
            component: () => (
              <HexEditor value={bytesOf(latest).buffer} grouping={HexGrouping.Byte} />
            ),
          },
        }),
      ],
    ];
    const [mimeType] =
      Object.entries(imageSignatures).find(([, start]) => value.startsWith(start)) ?? [];
    if (mimeType && imageTypes.includes(dataType)) {
      const component = <Image src={`data:${mimeType};base64,${value}`} />;
      sections.push(["imageSection", section("Image", { image: { type: "custom", component } })]);
    }
    if (dataType === DataType.Json) {
      sections.push(["jsonSection", section("JSON", { json: textValue("text") })]);
    }
    return { id: "mainSection", sections: new Map(sections) };
  }
}

/** A text field takes seconds to lay out a picture, or a text with more lines. */
const enoughToSee = 10_000;
const longestText = { lines: 10_000, letters: 1_000_000 };

const typedText = ({ sections }: DialogValues) =>
  (sections.get("textSection")?.values.text.value ?? "") as string;

/** The value as text, and why it cannot be changed as such. */
interface ShownText {
  text: string;
  unchangeable?: string;
}

function textOf(bytes: Uint8Array): ShownText {
  try {
    const text = new TextDecoder("utf-8", exactly).decode(bytes);
    return { text, unchangeable: isLongText(text, longestText) ? tooLong : undefined };
  } catch {
    // They would not survive the way there and back.
    return { text: new TextDecoder().decode(bytes), unchangeable: noText };
  }
}

const tooLong = "This text is too long to be changed here, and only its beginning is shown.";
const noText = "These bytes are no text, so they cannot be changed here.";
const exactly = { fatal: true, ignoreBOM: true };

function section(caption: string, values: Record<string, DialogValue>): DialogSection {
  for (const value of Object.values(values)) value.horizontalSpan = 8;
  return { caption, groupName: "editorSections", expand: true, values };
}
