/** Reads single elements and attributes out of XML text, without making a tree of it. */

/** An element by positions in its text; a self-closing one has an empty body. */
export interface XmlElement {
  tagStart: number;
  tagEnd: number;
  bodyStart: number;
  bodyEnd: number;
  end: number;
}

const GT = 62;
const SLASH = 47;
const EQUALS = 61;
const QUOTE = 34;
const APOSTROPHE = 39;

const NAMED_ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);
const MAX_CODE_POINT = 0x10ffff;

function isXmlSpace(code: number): boolean {
  return code === 32 || code === 10 || code === 9 || code === 13;
}

function isNameCharacter(code: number): boolean {
  return (
    (code >= 97 && code <= 122) || // a to z
    (code >= 65 && code <= 90) ||
    (code >= 45 && code <= 58 && code !== SLASH) || // "-", ".", digits and ":"
    code === 95 // "_"
  );
}

export function skipSpace(text: string, at: number): number {
  let position = at;
  while (isXmlSpace(text.charCodeAt(position))) position++;
  return position;
}

export function skipName(text: string, at: number): number {
  let position = at;
  while (isNameCharacter(text.charCodeAt(position))) position++;
  return position;
}

/** Position of the ">" that ends a tag; one inside a quoted value doesn't. -1 while it isn't there. */
export function findTagEnd(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code === GT) return at;
    if (code !== QUOTE && code !== APOSTROPHE) continue;
    at = text.indexOf(code === QUOTE ? '"' : "'", at + 1);
    if (at < 0) return -1;
  }
  return -1;
}

/** The rest of an element whose tag is known; null while its end isn't there. Elements of one name don't nest. */
export function completeElement(
  text: string,
  name: string,
  tagStart: number,
  tagEnd: number,
): XmlElement | null {
  const bodyStart = tagEnd + 1;
  if (isSelfClosing(text, tagEnd)) {
    return { tagStart, tagEnd, bodyStart, bodyEnd: bodyStart, end: bodyStart };
  }
  for (let at = text.indexOf('<', bodyStart); at >= 0; at = text.indexOf('<', at + 1)) {
    if (text.charCodeAt(at + 1) !== SLASH || !isTagNamed(text, at + 2, name)) continue;
    const last = findTagEnd(text, at + 2 + name.length);
    return last < 0 ? null : { tagStart, tagEnd, bodyStart, bodyEnd: at, end: last + 1 };
  }
  return null;
}

/** The first element of that name from a position on. */
export function findChildElement(text: string, name: string, from = 0): XmlElement | null {
  for (let at = text.indexOf('<', from); at >= 0; at = text.indexOf('<', at + 1)) {
    if (!isTagNamed(text, at + 1, name)) continue;
    const tagEnd = findTagEnd(text, at + 1 + name.length);
    return tagEnd < 0 ? null : completeElement(text, name, at, tagEnd);
  }
  return null;
}

/** A name that goes on, as "description" for "desc", is another one. */
function isTagNamed(text: string, at: number, name: string): boolean {
  if (text.charCodeAt(at) !== name.charCodeAt(0) || !text.startsWith(name, at)) return false;
  const after = text.charCodeAt(at + name.length);
  return after === GT || after === SLASH || isXmlSpace(after);
}

function isSelfClosing(text: string, tagEnd: number): boolean {
  let last = tagEnd - 1;
  while (isXmlSpace(text.charCodeAt(last))) last--;
  return text.charCodeAt(last) === SLASH;
}

/** What stands between the tags of an element, trimmed. */
export function readElementText(text: string, { bodyStart, bodyEnd }: XmlElement): string {
  const body = text.slice(bodyStart, bodyEnd);
  if (!body.includes('<')) return decodeXmlEntities(body).trim();
  let result = '';
  let at = 0;
  while (at < body.length) {
    const open = body.indexOf('<', at);
    if (open < 0) return (result + decodeXmlEntities(body.slice(at))).trim();
    result += decodeXmlEntities(body.slice(at, open));
    if (body.startsWith('<![CDATA[', open)) {
      const end = positionOr(body, ']]>', open + 9);
      result += body.slice(open + 9, end);
      at = end + 3;
    } else if (body.startsWith('<!--', open)) {
      at = positionOr(body, '-->', open + 4) + 3;
    } else {
      at = positionOr(body, '>', open) + 1;
    }
  }
  return result.trim();
}

/** Where the mark stands; the text's end when it doesn't. */
function positionOr(text: string, mark: string, from: number): number {
  const at = text.indexOf(mark, from);
  return at < 0 ? text.length : at;
}

/** References that mean nothing stay as they are. */
export function decodeXmlEntities(text: string): string {
  let result = '';
  let from = 0;
  let end = -1;
  for (let at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) {
    if (end < at) end = text.indexOf(';', at);
    if (end < 0) break;
    const sign = entitySign(text.slice(at + 1, end));
    if (!sign) continue;
    result += text.slice(from, at) + sign;
    from = end + 1;
  }
  return from === 0 ? text : result + text.slice(from);
}

function entitySign(name: string): string | undefined {
  if (name.length <= 4 && !name.startsWith('#')) return NAMED_ENTITIES.get(name.toLowerCase());
  const [, decimal, hex] = /^#(?:(\d+)|x([\da-f]+))$/i.exec(name) ?? [];
  const code = decimal ? Number(decimal) : Number.parseInt(hex ?? '', 16);
  return code >= 1 && code <= MAX_CODE_POINT ? String.fromCodePoint(code) : undefined;
}

/** Goes through the quoted attributes of one tag; what isn't one is passed over. */
export class XmlAttributes {
  private nameStart = 0;
  private nameEnd = 0;
  private valueStart = 0;
  private valueEnd = 0;

  /** @param at just behind the tag's "<" */
  constructor(
    private readonly text: string,
    private at: number,
    private readonly end: number,
  ) {}

  next(): boolean {
    const { text, end } = this;
    while (this.at < end) {
      this.nameStart = skipSpace(text, this.at);
      this.nameEnd = skipName(text, this.nameStart);
      if (this.nameEnd === this.nameStart) {
        this.at = this.nameStart + 1;
        continue;
      }
      this.at = skipSpace(text, this.nameEnd);
      if (text.charCodeAt(this.at) !== EQUALS) continue;
      this.at = skipSpace(text, this.at + 1);
      const quote = text.charCodeAt(this.at);
      if (quote !== QUOTE && quote !== APOSTROPHE) continue;
      this.valueStart = this.at + 1;
      this.valueEnd = text.indexOf(quote === QUOTE ? '"' : "'", this.valueStart);
      if (this.valueEnd < 0 || this.valueEnd >= end) return false;
      this.at = this.valueEnd + 1;
      return true;
    }
    return false;
  }

  isNamed(name: string): boolean {
    return this.nameEnd - this.nameStart === name.length && this.text.startsWith(name, this.nameStart);
  }

  get value(): string {
    return decodeXmlEntities(this.text.slice(this.valueStart, this.valueEnd));
  }
}

/** The first attribute of that name in a tag. */
export function readXmlAttribute(text: string, name: string, start: number, end: number): string | undefined {
  const attributes = new XmlAttributes(text, start, end);
  while (attributes.next()) if (attributes.isNamed(name)) return attributes.value;
  return undefined;
}
