import type { KeyboardEvent, MouseEvent, ReactNode } from "react";
import { ComponentPlacement, KeyboardKeys } from "../base";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import { Label } from "./label";
import { ContentAlignment, Orientation } from "./layout";
import { type MenuCommand, MenuItem, type MenuItemProperties } from "./popups/menu";
import { ProgressIndicator } from "./progress-indicator";

export interface AccordionCommand extends MenuCommand {
  tooltip?: string;
}

export interface AccordionAction {
  icon?: string | IconGlyph;
  command?: AccordionCommand;
  disabled?: boolean;

  /** With choices the action opens a menu of them. */
  choices?: Array<{ command: AccordionCommand; icon?: string | IconGlyph }>;
  /** The tooltip of such a menu. */
  tooltip?: string;
}

export interface AccordionSectionProperties extends ComponentProperties {
  caption?: string;
  dimmed?: boolean;
  expanded?: boolean;
  actions?: AccordionAction[];

  onToggleExpandState?(props: Readonly<AccordionSectionProperties>): void;
  onAction?(command: AccordionCommand): void;
}

interface AccordionSectionState {
  showProgress: boolean;
  isMenuOpen: boolean;
}

/** The frame of a section: its title with the actions, and its content. */
export class AccordionSection extends ComponentBase<
  AccordionSectionProperties,
  AccordionSectionState
> {
  override state: AccordionSectionState = { showProgress: false, isMenuOpen: false };

  constructor(props: AccordionSectionProperties) {
    super(props);

    this.addHandledProperties("caption", "dimmed", "expanded", "actions", "onToggleExpandState");
  }

  /** A thin bar in the title that tells of work in this section. */
  get showProgress(): boolean {
    return this.state.showProgress;
  }

  set showProgress(showProgress: boolean) {
    this.setState({ showProgress });
  }

  override render(): ReactNode {
    const { actions, caption, children, dimmed, expanded = true, onAction } = this.props;
    const { isMenuOpen, showProgress } = this.state;

    return (
      <Container
        className={this.getEffectiveClassNames([
          "section",
          this.classFromProperty(expanded, "expanded"),
          isMenuOpen && "nohide",
        ])}
        orientation={Orientation.TopDown}
        crossAlignment={ContentAlignment.Stretch}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        <Container
          className="title"
          crossAlignment={ContentAlignment.Center}
          fixedScrollbars={false}
          onClick={this.toggle}
        >
          <Container
            className="caption"
            role="button"
            aria-expanded={expanded}
            tabIndex={0}
            crossAlignment={ContentAlignment.Center}
            fixedScrollbars={false}
            onKeyDown={onActivationKey(this.toggle)}
          >
            <Icon src={expanded ? IconGlyph.ChevronDown : IconGlyph.ChevronRight} />
            <Label caption={caption} />
          </Container>
          <Container
            className="actions"
            mainAlignment={ContentAlignment.End}
            fixedScrollbars={false}
          >
            {renderActions(
              actions,
              (command) => onAction?.(command),
              (isOpen) => this.setState({ isMenuOpen: isOpen }),
            )}
          </Container>
          {showProgress && (
            <ProgressIndicator
              className="sectionProgress"
              linear
              indicatorHeight={2}
              indicatorWidth={100}
            />
          )}
        </Container>
        <Container
          className={dimmed ? "content dimmed" : "content"}
          role="group"
          aria-label={caption}
          tabIndex={-1}
          orientation={Orientation.TopDown}
        >
          {children}
        </Container>
      </Container>
    );
  }

  private toggle = (): void => this.props.onToggleExpandState?.(this.props);
}

/** Draws actions as icons, and those with choices as menus. */
export function renderActions(
  actions: readonly AccordionAction[] = [],
  onAction: (command: AccordionCommand) => void,
  onMenuToggle?: (isOpen: boolean) => void,
): ReactNode {
  return actions.map(({ choices, command, disabled = false, icon, tooltip }, index) => {
    const key = command?.command ?? `menu${index}`;
    if (choices) {
      return (
        <MenuItem
          key={key}
          className="accordionAction"
          // Outside of any menu it is a button that opens one.
          role="button"
          aria-label={tooltip}
          command={{ command: "", title: "" }}
          icon={icon}
          data-tooltip={tooltip}
          tabIndex={0}
          onKeyDown={onActivationKey((event) => (event.currentTarget as HTMLElement).click())}
          subMenuShowOnClick
          subMenuPlacement={ComponentPlacement.BottomLeft}
          onItemClick={(props: MenuItemProperties) => props.command && onAction(props.command)}
          onSubMenuOpen={() => onMenuToggle?.(true)}
          onSubMenuClose={() => onMenuToggle?.(false)}
        >
          {choices.map((choice) => (
            <MenuItem
              key={choice.command.command}
              id={choice.command.command}
              command={choice.command}
              icon={choice.icon}
            />
          ))}
        </MenuItem>
      );
    }

    const report = (event: MouseEvent | KeyboardEvent) => {
      event.stopPropagation();
      if (command && !disabled) {
        onAction(command);
      }
    };

    return (
      <Icon
        key={key}
        id={command?.command}
        className="accordionAction"
        role="button"
        tabIndex={disabled ? -1 : 0}
        aria-disabled={disabled || undefined}
        src={icon}
        aria-label={command?.title}
        data-tooltip={command?.tooltip}
        onClick={report}
        onKeyDown={onActivationKey(report)}
      />
    );
  });
}

/** Handles the keys that stand for a click. */
export function onActivationKey(handle: (event: KeyboardEvent) => void) {
  return (event: KeyboardEvent): void => {
    if (event.key === KeyboardKeys.Space || event.key === KeyboardKeys.Enter) {
      event.preventDefault();
      event.stopPropagation();
      handle(event);
    }
  };
}
