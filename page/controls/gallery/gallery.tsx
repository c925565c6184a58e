import { Component, type ComponentType, type ReactNode } from "react";
import { Dropdown } from "../dropdown";
import { DropdownItem } from "../dropdown-item";
import "./gallery.css";

/** A file `*.section.tsx` beside this one shows a group of controls and says what it is about. */
export interface GallerySection {
  title: string;
  Section: ComponentType;
}

const sections = Object.entries(
  import.meta.glob<GallerySection>("./*.section.tsx", { eager: true }),
).sort(([left], [right]) => left.localeCompare(right));

export interface GalleryProperties {
  theme: string;
  themes: string[];
  onThemeChange(theme: string): void;
}

/** Shows every control in every state. `?section=menus` shows one section alone. */
export class Gallery extends Component<GalleryProperties, { theme: string }> {
  override state = { theme: this.props.theme };

  override render(): ReactNode {
    const only = new URLSearchParams(location.search).get("section");

    return (
      <main className="gallery">
        <header>
          <h1>Controls</h1>
          <Dropdown
            id="theme"
            selection={this.state.theme}
            style={{ width: 220 }}
            onSelect={this.handleThemeSelect}
          >
            {this.props.themes.map((theme) => (
              <DropdownItem key={theme} id={theme} caption={theme} />
            ))}
          </Dropdown>
        </header>
        {sections
          .filter(([file]) => !only || file.includes(only))
          .map(([file, { Section, title }]) => (
            <section key={file}>
              <h2>{title}</h2>
              <Section />
            </section>
          ))}
      </main>
    );
  }

  private handleThemeSelect = (_final: boolean, [theme]: Set<string>): void => {
    this.props.onThemeChange(theme);
    this.setState({ theme });
  };
}

/** A row of the gallery: what is shown, and the control in its states. */
export function Specimen(properties: { title: string; children: ReactNode }): ReactNode {
  return (
    <div className="specimen">
      <span className="specimenTitle">{properties.title}</span>
      <div className="specimenContent">{properties.children}</div>
    </div>
  );
}
