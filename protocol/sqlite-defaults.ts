/**
 * The text that the default of an SQLite column stands for, or nothing where it is another expression.
 * SQLite takes names for texts there, whatever their quotes.
 */
export function defaultText(expression: string): string | undefined {
  if (bareName.test(expression)) return expression;
  const inner = expression.slice(1, -1);
  if (expression === `[${inner}]`) return inner;
  const quote = expression.charAt(0);
  if (!quotes.includes(quote) || expression !== quote + inner + quote) return undefined;
  const isWhole = !inner.replaceAll(quote + quote, "").includes(quote);
  return isWhole ? inner.replaceAll(quote + quote, quote) : undefined;
}

const quotes = ["'", '"', "`"];

const bareName =
  /^(?!(?:null|true|false|current_(?:time|date|timestamp))$)[a-z_\u0080-\uffff][\w$\u0080-\uffff]*$/i;
