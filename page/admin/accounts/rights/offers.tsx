import { Component, type KeyboardEvent, type ReactNode, type UIEvent } from "react";
import { Button, ButtonList, Icon, IconButton, IconGlyph, Input, Label } from "../../../controls";
import { compareStrings } from "../account";

/** Something that can be granted. */
export interface Offer {
  name: string;
  category?: string;
  /** It holds already, although it is not granted here. */
  isInherited?: boolean;
  /** Takes away what is inherited. */
  onRevoke?(): void;
}

interface OffersProperties {
  title: string;
  /** What is offered, in the words of the texts: "roles". */
  what: "roles" | "privileges";
  /** The captions of the names and, where offers have one, of their categories. */
  columns: readonly string[];
  offers: readonly Offer[];
  /** With those that are granted already. Objects of another kind have another one. */
  catalogue?: ReadonlyArray<{ privilege: string }>;
  note?: string;
  /** Why nothing of it can be granted. */
  refusal?: string;
  onAdd(name: string): void;
}

interface OffersState {
  query: string;
  sortColumn: number;
  isDescending: boolean;
}

/** A double click means one entry, not also the one that has moved under the pointer by then. */
const once = (run: () => void) => (event: Pick<UIEvent, "detail">) => {
  if (event.detail < 2) run();
};

/** What can be granted, to search and sort. A click grants it. */
export class Offers extends Component<OffersProperties, OffersState> {
  override state: OffersState = { query: "", sortColumn: 0, isDescending: false };

  /** What is filtered by stays for the next object, unless nothing there can match it. */
  override componentDidUpdate({ catalogue: former }: OffersProperties): void {
    const { catalogue } = this.props;
    if (catalogue === former || catalogue?.some(({ privilege }) => this.matches(privilege))) return;
    this.setState({ query: "" });
  }

  override render(): ReactNode {
    const { columns, note, title, what } = this.props;
    const { shown } = this;
    return (
      <section className="offers" aria-label={title}>
        <h3>{title}</h3>
        <Input
          aria-label={`Filter ${what}`}
          placeholder={`Filter ${what}`}
          spellCheck={false}
          value={this.state.query}
          onChange={(_event, { value = "" }) => this.setState({ query: value })}
          onCancel={this.clearFilter}
        />
        {note && <Label className="rightsNote" wrap caption={note} />}
        <div className="offerColumns">{columns.map(this.renderHeader)}</div>
        <ButtonList className="offerList">
          {shown.length > 0 ? (
            shown.map(this.renderOffer)
          ) : (
            <Label className="rightsNote" caption={`No matching ${what}`} />
          )}
        </ButtonList>
      </section>
    );
  }

  /** Escape leaves the filter first, not the dialog with all that was chosen. */
  private readonly clearFilter = (event: KeyboardEvent): void => {
    if (this.state.query === "") return;
    event.stopPropagation();
    this.setState({ query: "" });
  };

  private matches(name: string): boolean {
    return name.toLowerCase().includes(this.state.query.trim().toLowerCase());
  }

  private get shown(): Offer[] {
    const { isDescending, sortColumn } = this.state;
    const textOf = ({ category, name }: Offer) => (sortColumn === 0 ? name : category);
    const direction = isDescending ? -1 : 1;
    return this.props.offers
      .filter(({ name }) => this.matches(name))
      .sort((one, other) => direction * compareStrings(textOf(one), textOf(other)));
  }

  private readonly renderHeader = (caption: string, column: number): ReactNode => {
    const { isDescending, sortColumn } = this.state;
    const isActive = column === sortColumn;
    const willDescend = isActive && !isDescending;
    const what = this.props.columns.length > 1 ? `by ${caption}` : caption;
    return (
      <Button
        key={caption}
        appearance="flat"
        className={isActive ? "active" : undefined}
        aria-description={isActive ? (isDescending ? "descending" : "ascending") : undefined}
        data-tooltip={`Sort ${what.toLowerCase()} ${willDescend ? "descending" : "ascending"}`}
        onClick={() => this.setState({ sortColumn: column, isDescending: willDescend })}
      >
        {caption}
        <Icon
          src={isActive && isDescending ? IconGlyph.ArrowDown : IconGlyph.ArrowUp}
          data-tooltip="inherit"
        />
      </Button>
    );
  };

  private readonly renderOffer = ({ category, isInherited, name, onRevoke }: Offer): ReactNode => {
    const { onAdd, refusal } = this.props;
    return (
      <div key={name} className="offer">
        <Button
          appearance="flat"
          disabled={refusal !== undefined}
          aria-label={`Add ${name}`}
          data-tooltip={refusal ?? `Add ${name}`}
          onClick={once(() => onAdd(name))}
        >
          <span>{name}</span>
          {isInherited && <span className="pill informational">INHERITED</span>}
          {category !== undefined && <span className="offerCategory">{category}</span>}
          <Icon src={IconGlyph.Add} data-tooltip="inherit" />
        </Button>
        {onRevoke && removeButton("Revoke", name, onRevoke)}
      </div>
    );
  };
}

function removeButton(verb: string, name: string, onClick: () => void, refusal?: string) {
  return (
    <IconButton
      icon={IconGlyph.Close}
      tooltip={refusal ?? `${verb} ${name}`}
      disabled={refusal !== undefined}
      aria-label={`${verb} ${name}`}
      onClick={once(onClick)}
    />
  );
}

/** What is granted. */
export function Assigned(properties: {
  title: string;
  emptyText: string;
  names: readonly string[];
  children?: ReactNode;
  note?: string;
  /** In place of the plain name. */
  renderName?(name: string): ReactNode;
  isMarked?(name: string): boolean;
  refusalOf?(name: string): string | undefined;
  onRemove(name: string): void;
}): ReactNode {
  const { emptyText, isMarked, names, note, onRemove, refusalOf, renderName, title } = properties;
  return (
    <section className="assigned" aria-label={title}>
      <h3>{title}</h3>
      {note && <Label className="rightsNote" caption={note} />}
      {names.length === 0 && <Label className="rightsNote" caption={emptyText} />}
      <ButtonList className="chips">
        {names.map((name) => (
          <span key={name} className={isMarked?.(name) ? "chip marked" : "chip"}>
            {renderName?.(name) ?? name}
            {removeButton("Remove", name, () => onRemove(name), refusalOf?.(name))}
          </span>
        ))}
      </ButtonList>
      {properties.children}
    </section>
  );
}
