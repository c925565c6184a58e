import {
  base64ToBytes,
  bufferToBase64,
  DataType,
  type DialogRequest,
  DialogResponseClosure,
  HexGrouping,
} from "../../../base";
import {
  AwaitableValueEditDialog,
  type DialogSection,
  type DialogValue,
  type DialogValues,
  Image,
} from "../../../controls";
import { HexEditor } from "./hex-editor";

export interface FieldValue {
  dataType: DataType;
  /** Bytes as base-64 text. */
  value?: string;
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
    const former = textOf(field);
    const { closure, values } = await this.doShow(() => this.dialogValues(field), {
      title: "Database Field Editor",
    });
    if (closure !== DialogResponseClosure.Accept) return DialogResponseClosure.Cancel;
    const text = values.sections.get("textSection")?.values.text.value as string;
    // Bytes that are no text would not survive the way there and back.
    if (text === former) return field;
    return { ...field, value: bufferToBase64(new TextEncoder().encode(text)) };
  }

  private dialogValues(field: FieldValue): DialogValues {
    const { dataType, value = "" } = field;
    const text = textOf(field);
    const textValue: DialogValue = { type: "text", caption: "Value", multiLine: true, value: text };
    const bytes = base64ToBytes(value).buffer;
    const sections: [string, DialogSection][] = [
      ["textSection", section("Text", { text: textValue })],
      [
        "hexSection",
        section("Binary", {
          bytes: {
            type: "custom",
            component: <HexEditor value={bytes} grouping={HexGrouping.Byte} />,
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
      sections.push(["jsonSection", section("JSON", { json: { ...textValue } })]);
    }
    return { id: "mainSection", sections: new Map(sections) };
  }
}

const textOf = ({ value = "" }: FieldValue) => new TextDecoder().decode(base64ToBytes(value));

function section(caption: string, values: Record<string, DialogValue>): DialogSection {
  for (const value of Object.values(values)) value.horizontalSpan = 8;
  return { caption, groupName: "editorSections", expand: true, values };
}
