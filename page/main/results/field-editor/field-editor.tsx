import {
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

type Bytes = Uint8Array<ArrayBuffer>;

export interface FieldValue {
  dataType: DataType;
  value?: Bytes;
  isReadOnly?: boolean;
}

const imageTypes = [
  DataType.Blob,
  DataType.MediumBlob,
  DataType.LongBlob,
  DataType.Binary,
  DataType.Varbinary,
];

/** The first bytes of pictures. */
const imageSignatures = {
  "image/png": [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a],
  "image/jpeg": [0xff, 0xd8, 0xff],
};

/** Shows one value of a result as a text, as bytes and as what else it may be. */
export class FieldEditor extends AwaitableValueEditDialog {
  override get id(): string {
    return "fieldEditor";
  }

  override async show(request: DialogRequest): Promise<FieldValue | DialogResponseClosure> {
    const field = request.parameters as unknown as FieldValue;
    const shown = textOf(field.value ?? new Uint8Array());
    const { closure, values } = await this.doShow(() => this.dialogValues(field, shown), {
      title: "Database Field Editor",
    });
    if (closure !== DialogResponseClosure.Accept) return DialogResponseClosure.Cancel;
    const text = typedText(values);
    if (shown.unchangeable || text === shown.text) return field;
    return { ...field, value: shown.toBytes(text) };
  }

  protected override validateInput(_closing: boolean, values: DialogValues): DialogValidation {
    // It would arrive as another character.
    const isWhole = typedText(values).isWellFormed();
    return { messages: isWhole ? {} : { text: "The text holds half a character." } };
  }

  private dialogValues(
    { dataType, isReadOnly, value }: FieldValue,
    { text, toBytes, unchangeable }: ShownText,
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
              <HexEditor value={toBytes(latest).buffer} grouping={HexGrouping.Byte} />
            ),
          },
        }),
      ],
    ];
    const isBegun = (start: number[]) => start.every((byte, index) => value?.[index] === byte);
    const [mimeType] = Object.entries(imageSignatures).find(([, start]) => isBegun(start)) ?? [];
    if (value && mimeType && imageTypes.includes(dataType)) {
      const source = `data:${mimeType};base64,${bufferToBase64(value)}`;
      const component = () => <Picture src={source} />;
      const picture = section("Image", { image: { type: "custom", component } });
      sections.push(["imageSection", { ...picture, active: true }]);
    }
    if (dataType === DataType.Json) {
      sections.push(["jsonSection", section("JSON", { json: textValue("text") })]);
    }
    return { id: "mainSection", sections: new Map(sections) };
  }
}

/** Keeps away from the element what a form gives to its editors. */
const Picture = ({ src }: { src: string }) => <Image src={src} />;

/** A text field takes seconds to lay out a picture, or a text with more lines. */
const enoughToSee = 10_000;
const longestText = { lines: 10_000, letters: 1_000_000 };

const typedText = ({ sections }: DialogValues) =>
  (sections.get("textSection")?.values.text.value ?? "") as string;

interface ShownText {
  text: string;
  /** Why it cannot be changed as such. */
  unchangeable?: string;
  /** The value that it would be after a change. */
  toBytes(changed: string): Bytes;
}

function textOf(bytes: Bytes): ShownText {
  const decode = (options?: TextDecoderOptions) => new TextDecoder("utf-8", options).decode(bytes);
  try {
    const text = decode({ fatal: true, ignoreBOM: true });
    const toBytes = (changed: string) =>
      changed === text ? bytes : new TextEncoder().encode(withFormerLineBreaks(changed, text));
    return { text, toBytes, unchangeable: isLongText(text, longestText) ? tooLong : undefined };
  } catch {
    // They would not survive the way there and back.
    return { text: decode(), toBytes: () => bytes, unchangeable: noText };
  }
}

const tooLong = "This text is too long to be changed here, and only its beginning is shown.";
const noText = "These bytes are no text, so they cannot be changed here.";

function section(caption: string, values: Record<string, DialogValue>): DialogSection {
  for (const value of Object.values(values)) value.horizontalSpan = 8;
  return { caption, groupName: "editorSections", expand: true, values };
}
