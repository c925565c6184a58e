/**
 * The look of the menu bar, the menus and the dialogs: in the colours of the page below, as far as it
 * names them by the variables of its root element, else in light and dark by the system's wish.
 */
export const barHeight = 28;

export const styles = `
:host {
  all: initial !important;
  position: fixed !important;
  inset: 0 0 auto 0 !important;
  width: 100% !important;
  height: 0 !important;
  border: 0 !important;
  padding: 0 !important;
  margin: 0 !important;
  overflow: visible !important;
  background: none !important;
  display: block !important;
  color-scheme: var(--scheme, light dark) !important;
  font: var(--vyr-standard-font-size, 14px) / 1.4
    var(--vyr-standard-font-family, "Helvetica Neue", Helvetica, Arial, sans-serif) !important;
  --text: var(--menu-foreground, light-dark(#1f2328, #d4d4d4));
  --panel: var(--menu-background, light-dark(#ffffff, #222222));
  --edge: var(--menu-border, light-dark(#c8ced5, #3f3f3f));
  --line: var(--menu-separatorBackground, light-dark(#d5dae0, #2e2e2e));
  --accent: var(--menu-selectionBackground, light-dark(#0969da, #0f6cbd));
  --on-accent: var(--menu-selectionForeground, #ffffff);
  --focus: var(--focusBorder, light-dark(#0969da, #4ca0e8));
  --error: light-dark(#c62828, #f47067);
  --warning: light-dark(#9a6700, #d9a53a);
  --shadow: var(--widget-shadow, light-dark(#1f232833, #00000080));
  cursor: default !important;
  user-select: none !important;
  -webkit-user-select: none !important;
}
* { box-sizing: border-box; }
::-webkit-scrollbar { width: 10px; height: 10px; }
::-webkit-scrollbar-thumb { min-height: 24px; border: 2px solid transparent; border-radius: 5px;
  background: var(--scrollbarSlider-background, #80808066) padding-box; }
.bar, .menu, dialog {
  --quiet: color-mix(in srgb, var(--text) 72%, var(--panel));
  --hover: color-mix(in srgb, var(--text) 8%, transparent);
  color: var(--text);
}
.bar {
  --text: var(--titleBar-activeForeground, light-dark(#1f2328, #d4d4d4));
  --panel: var(--titleBar-activeBackground, light-dark(#f6f8fa, #181818));
  --line: var(--titleBar-border, light-dark(#d5dae0, #2e2e2e));
}
dialog {
  --text: var(--foreground, light-dark(#1f2328, #d4d4d4));
  --panel: var(--floating-background, light-dark(#ffffff, #222222));
  --edge: var(--widget-border, var(--editorWidget-border, light-dark(#c8ced5, #3f3f3f)));
  --line: var(--panel-border, light-dark(#d5dae0, #2e2e2e));
  --field: var(--input-background, light-dark(#ffffff, #181818));
  --accent: var(--button-background, light-dark(#0969da, #0f6cbd));
  --on-accent: var(--button-foreground, #ffffff);
}

.icon { width: 16px; height: 16px; flex: none; fill: none; stroke: currentColor; stroke-width: 1.2;
  stroke-linecap: round; stroke-linejoin: round; }

.bar { position: relative; height: ${barHeight}px; display: flex; align-items: center; padding: 0 4px; overflow: hidden;
  background: var(--panel); box-shadow: inset 0 -1px var(--line); }
/* Behind a dialog of the page, it is as dim as the rest. */
.bar::after { position: absolute; inset: 0; background: var(--page-veil, none); content: ""; pointer-events: none; }
.title { padding: 0 8px; line-height: 22px; border-radius: 4px; white-space: nowrap; }
.title:hover, .title.open { background: var(--hover); }

.veil { position: fixed; inset: ${barHeight}px 0 0 0; }
.menu { position: fixed; min-width: 180px; max-width: min(560px, calc(100vw - 8px)); max-height: calc(100vh - 8px);
  overflow-y: auto; overscroll-behavior: contain; padding: 4px;
  background: var(--panel); border: 1px solid var(--edge); border-radius: 6px;
  box-shadow: 0 6px 18px var(--shadow); }
.item { display: flex; align-items: center; gap: 24px; height: 24px; padding: 0 8px; border-radius: 4px;
  white-space: nowrap; }
.ticks .item { padding-left: 28px; }
.item .check { position: absolute; margin-left: -20px; }
.item .label { flex: 1; overflow: hidden; text-overflow: ellipsis; }
.item .keys { color: var(--quiet); }
.item .right { margin-right: -4px; color: var(--quiet); }
/* Forced colours take the grounds away and show the outline. */
.item.marked { background: var(--accent); color: var(--on-accent); outline: 1px solid transparent; outline-offset: -1px; }
.item.marked .keys, .item.marked .right { color: inherit; }
.item[aria-disabled=true] { color: var(--quiet); opacity: .65; }
.item[aria-disabled=true].marked { background: var(--hover); color: var(--quiet); }
.menu hr { height: 1px; margin: 4px 8px; border: 0; background: var(--line); }

dialog { position: fixed; margin: 12vh auto auto; padding: 0; font: inherit; background: var(--panel);
  border: 1px solid var(--edge); border-radius: 8px; box-shadow: 0 16px 48px var(--shadow); outline: 0;
  overflow: hidden; }
dialog::backdrop { background: #00000059; }
h1 { margin: 0; font-size: 15px; font-weight: 600; line-height: 1.4; }
p { margin: 0; }
button, input, select { font: inherit; color: inherit; height: 26px; border: 1px solid var(--input-border, var(--edge));
  border-radius: 4px; background: var(--field); padding: 0 8px; min-width: 0; margin: 0; }
button { padding: 0 12px; border-color: var(--button-border, var(--edge)); white-space: nowrap;
  background: var(--button-secondaryBackground, color-mix(in srgb, var(--text) 5%, var(--panel)));
  color: var(--button-secondaryForeground, inherit); }
button:hover { background: var(--button-secondaryHoverBackground, color-mix(in srgb, var(--text) 12%, var(--panel))); }
button.main { background: var(--accent); border-color: var(--accent); color: var(--on-accent); }
button.main:hover { background: var(--button-hoverBackground, light-dark(#0860c7, #1a78cb)); }
button:disabled { opacity: .5; }
button:focus-visible, input:focus, select:focus { outline: 1px solid var(--focus); outline-offset: -1px;
  border-color: var(--focus); }
button.main:focus-visible { outline: 1px solid var(--on-accent); outline-offset: -3px; }
footer { display: flex; align-items: center; justify-content: flex-end; gap: 8px; padding: 12px 16px;
  border-top: 1px solid var(--line); }
footer button:not(.tool) { min-width: 80px; }

.box { width: max-content; min-width: 360px; max-width: min(560px, 92%); }
.box section { display: flex; gap: 12px; padding: 16px 16px 24px; max-height: calc(100vh * .6); overflow: auto; }
.box .icon { width: 24px; height: 24px; stroke-width: 1; }
.error > .icon, .icon.error { color: var(--error); }
.icon.warning { color: var(--warning); }
.box .text { display: grid; gap: 8px; align-content: start; user-select: text; -webkit-user-select: text;
  cursor: text; overflow-wrap: anywhere; white-space: pre-wrap; }
.box .detail { color: var(--quiet); }
.alone { margin: 0; width: 100%; max-width: none; height: 100%; max-height: none; border: 0; border-radius: 0;
  display: flex; flex-direction: column; }
.alone section { flex: 1; max-height: none; }

.files { width: min(820px, 94%); height: min(560px, 80vh); }
.files[open] { display: flex; flex-direction: column; }
.files h1 { padding: 12px 16px 8px; }
.tools { display: flex; gap: 4px; padding: 0 16px 12px; }
.path { flex: 1; }
.tool { width: 26px; padding: 0; display: grid; place-items: center; background: none; border-color: transparent; color: inherit; }
.tool:hover, .tool[aria-pressed=true] { background: var(--hover); }
.files section { flex: 1; min-height: 0; display: flex; border-top: 1px solid var(--line); }
.files nav { width: 160px; flex: none; padding: 8px; overflow: auto; border-right: 1px solid var(--line);
  background: color-mix(in srgb, var(--text) 3%, var(--panel)); }
.files nav button { display: flex; align-items: center; gap: 8px; width: 100%; padding: 0 8px; border: 0;
  background: none; color: inherit; overflow: hidden; }
.files nav button:hover, .files nav [aria-current=true] { background: var(--hover); }
.contents { flex: 1; min-width: 0; display: flex; flex-direction: column; }
.heads, .entry { display: grid; grid-template-columns: minmax(0, 1fr) 72px 160px; align-items: center; }
.heads { padding: 0 16px 0 40px; border-bottom: 1px solid var(--line); scrollbar-gutter: stable; overflow: hidden; }
.heads button { display: flex; align-items: center; gap: 4px; border: 0; background: none; padding: 0;
  color: var(--quiet); text-align: left; }
.heads .icon { width: 12px; height: 12px; }
.heads .size { justify-content: flex-end; }
.heads .changed, .entry .changed { padding-left: 24px; }
.list { flex: 1; overflow: auto; outline: 0; padding: 4px 8px; scrollbar-gutter: stable; }
.list:focus-visible:not(:has([aria-selected=true])) { outline: 1px solid var(--focus); outline-offset: -1px; }
.list p { padding: 24px 8px; color: var(--quiet); }
.entry { grid-template-columns: 24px minmax(0, 1fr) 72px 160px; height: 24px; padding: 0 8px; border-radius: 4px; }
.entry span { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.entry .size { text-align: right; }
.entry .size, .entry .changed, .entry .icon { color: var(--quiet); }
.entry .icon.folder { color: var(--focus); }
.entry:hover { background: var(--hover); }
.entry[aria-selected=true] { background: var(--hover); }
.list:focus .entry[aria-selected=true] { background: var(--accent); color: var(--on-accent); }
.list:focus .entry[aria-selected=true] > * { color: inherit; }
.note { display: flex; align-items: center; gap: 8px; padding: 8px 16px; border-top: 1px solid var(--line); }
.note:empty { display: none; }
.files footer { gap: 8px; }
.fields { flex: 1; display: flex; gap: 12px; min-width: 0; }
.fields label { flex: 1; display: flex; align-items: center; gap: 8px; }
.fields label input { flex: 1; }
.fields select { max-width: 320px; padding-right: 28px; appearance: none; text-overflow: ellipsis;
  background-image: linear-gradient(45deg, transparent 42%, currentcolor 42% 58%, transparent 58%),
    linear-gradient(-45deg, transparent 42%, currentcolor 42% 58%, transparent 58%);
  background-position: right 12px center, right 8px center; background-size: 4px 4px; background-repeat: no-repeat; }
[hidden] { display: none; }
.spoken { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
`;

/** Keeps the page clear of the menu bar. As a layer it yields to every rule of the page itself. */
export const pageStyles = `
@layer shell {
  html { box-sizing: border-box; height: 100%; padding-top: var(--host-menu-height, 0px); }
  body { height: 100%; margin: 0; }
}
`;
