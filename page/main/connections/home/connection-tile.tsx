/*
 * Draws a tile of the home screen and turns clicks, keys, drags and context menus on it into calls
 * of onAction and onTileReorder; it changes no connection itself. A mouse click and the Enter or
 * Space key both end in click, which drops repeats with the help of lastClick. The buttons and the
 * menu requests go past that check and report directly, stopping the event so that the tile does
 * not answer it as well. The tile's id is also its element id, travels as the data of a drag, and
 * comes back as a number where the tile is dropped.
 */
import type { DragEvent, KeyboardEvent, MouseEvent, ReactNode } from "react";
import {
  ConnectionTileAction,
  DragEventType,
  KeyboardEventType,
  KeyboardKeys,
  MouseEventType,
  parseIntegerText,
} from "../../../base";
import {
  Assets,
  type ButtonProperties,
  ComponentBase,
  type ComponentProperties,
  Container,
  ContentAlignment,
  Icon,
  IconButton,
  IconGlyph,
  Label,
  Orientation,
} from "../../../controls";
import type { TagBadge } from "../tags/connection-tags";
import "./connection-tile.css";

/**
 * Goes with every onAction call. A field is left out when it does not apply, so the receiver has
 * to cope with an empty object.
 */
export interface TileActionOptions {
  /** The user asked for a page of its own. */
  newTab?: boolean;
  editor?: "notebook";
  /** Where a menu belongs, and the exact place if the mouse told one. */
  target?: HTMLElement;
  /**
   * Set when the pointer's position is known; a menu asked for with a key has just the target to
   * go by.
   */
  anchorRect?: DOMRect;
}

/**
 * The inherited onAction is taken out because the one declared here has a signature of its own.
 */
export interface ConnectionTileProperties extends Omit<ComponentProperties, "onAction"> {
  /**
   * Text because it becomes the element id. Reordering reads it back as an integer, so a tile that
   * can be dragged needs a numeric id.
   */
  tileId: string;
  caption: string;
  description?: string;
  icon: string;
  /**
   * Decides the CSS class, which buttons are shown and what a click reports.
   */
  type: ConnectionTileAction;
  tags?: TagBadge[];
  /** Leaves out the button of a feature that this version lacks. */
  withoutMigration?: boolean;

  /** The one way in which a tile speaks. */
  onAction?(
    action: string,
    props: Readonly<ConnectionTileProperties>,
    options: TileActionOptions,
  ): void;
  /**
   * The number belongs to the tile that was dragged, the properties to the tile on which it was
   * dropped.
   */
  onTileReorder?(draggedTileId: number, props: Readonly<ConnectionTileProperties>): void;
}

/** A double click must not open a connection twice. */
const repeatedClickTime = 200;

/** What the data of a dragged tile are filed under: its id. */
export const tileDataType = "browser/tile";

/** The second half of a double click means the tile, and not what stands there by then. */
function ignoreSecondPress(): void {
  const ignore = (event: globalThis.MouseEvent) => {
    // The detail of a mouse press is its click count, so a press that starts a new click passes
    // untouched. It still uses up the listener, which is registered for one press.
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // Capturing on the document comes before the handlers of the elements below, so the press can be
  // stopped before they see it.
  document.addEventListener("mousedown", ignore, { capture: true, once: true });
}

/** A connection, a folder or the way back on the home screen. */
export class ConnectionTile extends ComponentBase<ConnectionTileProperties> {
  /**
   * Minus infinity makes the time since the last click infinite at first, so the first click
   * cannot count as a repeat, however early it comes.
   */
  private lastClick = Number.NEGATIVE_INFINITY;

  constructor(props: ConnectionTileProperties) {
    super(props);
    this.addHandledProperties(
      "tileId",
      "caption",
      "description",
      "icon",
      "type",
      "tags",
      "withoutMigration",
      "onTileReorder",
    );
    this.connectEvents("onClick", "onKeyDown");
    this.connectDragEvents();
  }

  override render(): ReactNode {
    const { caption, description, icon, tags = [], tileId, type } = this.props;
    return (
      <div
        id={tileId}
        role="button"
        // Its buttons lie inside it and have names of their own.
        aria-label={caption}
        aria-description={[description, ...tags.map((tag) => tag.caption)].join(", ")}
        // The tiles are one stop for the Tab key; the arrow keys lead from one to the other.
        tabIndex={-1}
        className={this.getEffectiveClassNames(["connectionTile", tileClasses[type]])}
        onContextMenu={this.handleContextMenu}
        {...this.unhandledProperties}
      >
        <span className="plate">
          <Icon src={icon} />
        </span>
        <div className="textHost">
          <Label className="tileCaption" caption={caption} data-tooltip="expand" />
          <Label className="tileDescription" caption={description} onMouseEnter={showWhenCutOff} />
          {tags.length > 0 && (
            <div className="tileTags">
              {tags.map(({ backgroundColor, caption: name, foregroundColor }) => (
                <Label
                  key={name}
                  className="tileTag"
                  style={{ backgroundColor, color: foregroundColor }}
                  caption={name}
                />
              ))}
            </div>
          )}
        </div>
        {this.renderActions()}
      </div>
    );
  }

  protected override handleMouseEvent(type: MouseEventType, event: MouseEvent): boolean {
    if (type === MouseEventType.Click) this.click(event);
    return false;
  }

  protected override handleKeyboardEvent(type: KeyboardEventType, event: KeyboardEvent): boolean {
    // Searched from the tile and not from the document, because tiles with buttons share this id.
    // The result is null for a tile without buttons, and then the menu keys do nothing here.
    const actions = event.currentTarget.querySelector<HTMLElement>("#actions");
    // A menu that was opened with a key leaves the focus on the box of its button.
    const isOnTile = event.target === event.currentTarget || event.target === actions;
    if (type !== KeyboardEventType.Down || !isOnTile) return true;
    if (event.key === KeyboardKeys.Enter || event.key === KeyboardKeys.Space) {
      event.preventDefault();
      // A key that is held down keeps sending events. They are swallowed, but just the first one
      // acts.
      if (!event.repeat) this.click(event);
      return false;
    }
    const isMenuKey = event.key === "ContextMenu" || (event.shiftKey && event.key === "F10");
    // Ctrl+A and Cmd+A are left to the browser.
    const isA = event.key === KeyboardKeys.A && !event.ctrlKey && !event.metaKey;
    if (!(isMenuKey || isA) || !actions) return true;
    event.preventDefault();
    event.stopPropagation();
    actions.focus();
    this.props.onAction?.("menu", this.props, { target: actions });
    return false;
  }

  protected override handleDragEvent(type: DragEventType, event: DragEvent): boolean {
    const { currentTarget, dataTransfer, relatedTarget } = event;
    // Enter and leave also fire while the pointer moves between the children of the tile. The
    // related element then lies inside, and the highlight must stay as it is. Null, for a pointer
    // from outside the page, counts as crossing.
    const crossesEdge = !currentTarget.contains(relatedTarget as Node | null);
    const { onDrop, onTileReorder } = this.props;
    switch (type) {
      case DragEventType.Start:
        dataTransfer.effectAllowed = "move";
        dataTransfer.setData(tileDataType, currentTarget.id);
        return true;
      case DragEventType.Enter:
      case DragEventType.Leave:
        event.stopPropagation();
        event.preventDefault();
        if (crossesEdge && (onDrop || onTileReorder)) {
          // The second argument makes toggle set the class on enter and remove it on leave, so
          // repeated events cannot flip it the wrong way.
          currentTarget.classList.toggle("dropTarget", type === DragEventType.Enter);
        }
        return true;
      case DragEventType.Drop: {
        // A drop is not followed by a leave event, so the highlight has to go here.
        currentTarget.classList.remove("dropTarget");
        const draggedId = parseIntegerText(dataTransfer.getData(tileDataType));
        if (!Number.isNaN(draggedId)) onTileReorder?.(draggedId, this.props);
        return true;
      }
      default:
        return true;
    }
  }

  private click(event: MouseEvent | KeyboardEvent): void {
    event.stopPropagation();
    // With clicks at 1000, 1150 and 1300 ms, the second and third are both dropped: each is 150 ms
    // after the one before, and lastClick moves on even for a dropped click. The click count
    // catches double clicks that are slower than 200 ms.
    const isRepeated = event.timeStamp - this.lastClick < repeatedClickTime || event.detail > 1;
    this.lastClick = event.timeStamp;
    if (isRepeated) return;
    // A key press has a detail of 0, and no second mouse press is to be expected after it.
    if (event.detail > 0) ignoreSecondPress();
    const { onAction, tileId, type } = this.props;
    if (type === ConnectionTileAction.Open) {
      onAction?.("open", this.props, { newTab: event.metaKey || event.altKey });
    } else {
      // The id "-1" is reported as "new". The receiver can tell the other tiles apart by the type
      // in the properties.
      onAction?.(tileId === "-1" ? "new" : "", this.props, {});
    }
  }

  private renderActions(): ReactNode {
    const { type, withoutMigration } = this.props;
    const isGroup = type === ConnectionTileAction.Group;
    if (type !== ConnectionTileAction.Open && !isGroup) return null;
    // A group keeps just the menu button. A connection has all three, or two when withoutMigration
    // is set.
    const actions = tileActions.filter(({ id }) =>
      isGroup ? id === moreActions : id !== migrate || !withoutMigration,
    );
    return (
      <>
        <Container id="actionsBackground" fixedScrollbars={false} onClick={stop} />
        <Container
          id="actions"
          tabIndex={-1}
          orientation={Orientation.TopDown}
          mainAlignment={isGroup ? ContentAlignment.Start : ContentAlignment.Center}
          crossAlignment={ContentAlignment.Center}
          fixedScrollbars={false}
          onClick={stop}
        >
          {actions.map(({ icon, id, tooltip }) => (
            <IconButton
              key={id}
              id={id}
              icon={icon}
              tooltip={tooltip}
              tabIndex={-1}
              onClick={this.handleAction}
            />
          ))}
        </Container>
      </>
    );
  }

  /**
   * An arrow function in a field, so that "this" still is the tile when the button calls it.
   */
  private handleAction = (event: MouseEvent | KeyboardEvent, { id }: ButtonProperties): void => {
    event.stopPropagation();
    const { onAction } = this.props;
    // The last branch takes every other id, so a new entry in tileActions opens a notebook until
    // it gets a branch of its own.
    if (id === moreActions) {
      onAction?.("menu", this.props, menuPlace(event));
    } else if (id === migrate) {
      onAction?.("vyr.startOstraCloudMigrationAssistant", this.props, {});
    } else {
      const newTab = event.metaKey || event.altKey;
      onAction?.("open", this.props, { newTab, editor: "notebook" });
    }
  };

  private handleContextMenu = (event: MouseEvent): void => {
    // Returning before preventDefault leaves the browser's own menu to the way back.
    if (this.props.type === ConnectionTileAction.Back) return;
    event.preventDefault();
    event.stopPropagation();
    this.props.onAction?.("menu", this.props, menuPlace(event));
  };
}

/**
 * The Record type demands an entry for each action, so a new one does not compile until its class
 * is decided here.
 */
const tileClasses: Record<ConnectionTileAction, string | undefined> = {
  [ConnectionTileAction.Open]: undefined,
  [ConnectionTileAction.CreateNew]: "createNew",
  [ConnectionTileAction.Group]: "group",
  [ConnectionTileAction.Back]: "back",
};

const moreActions = "tileMoreActionsAction";
const migrate = "tileMigrationAssistantAction";

/**
 * The buttons appear in this order, as filtering keeps it.
 */
const tileActions = [
  { id: moreActions, tooltip: "More Actions", icon: IconGlyph.KebabHorizontal },
  {
    id: "tileNewNotebookAction",
    tooltip: "Create New Notebook",
    icon: Assets.misc.newNotebookIcon,
  },
  {
    id: migrate,
    tooltip: "Start Ostra Cloud Migration Assistant",
    icon: IconGlyph.CloudUpload,
  },
];

/** A text of two lines cannot expand in its place, so its tooltip stands beside it. */
function showWhenCutOff({ currentTarget }: MouseEvent): void {
  const { clientHeight, clientWidth, dataset, scrollHeight, scrollWidth, textContent } =
    currentTarget as HTMLElement;
  // Measured on each entry of the pointer, since the width of a tile can change. One pixel of
  // extra height is tolerated: 33 in a box of 32 is not cut off, 34 is.
  const isCutOff = scrollHeight > clientHeight + 1 || scrollWidth > clientWidth;
  dataset.tooltip = isCutOff ? textContent : "";
}

function menuPlace(event: MouseEvent | KeyboardEvent): TileActionOptions {
  const target = event.currentTarget as HTMLElement;
  // A click with the keyboard comes with the pointer at 0, 0, or without one.
  const hasPointer = "clientX" in event && (event.clientX !== 0 || event.clientY !== 0);
  // A click at 120, 80 gives a rectangle of 2 by 2 pixels whose top left corner is there.
  return hasPointer
    ? { target, anchorRect: new DOMRect(event.clientX, event.clientY, 2, 2) }
    : { target };
}

/**
 * Without this, a click in the gaps between the buttons would bubble up to the tile and open the
 * connection.
 */
function stop(event: MouseEvent | KeyboardEvent): void {
  event.stopPropagation();
}
