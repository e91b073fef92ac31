// For readers that walk the tags of an XML fragment in order without building a tree.

/** A tag ends at the first ">" outside quotes. Comments, CDATA and processing instructions match too: skip them. */
export const TAG_RE = /<\/?(?:[^<>"']|"[^"]*"|'[^']*')*>/g

/** The name in a tag that `TAG_RE` found. */
export const NAME_RE = /^<\/?\s*([A-Za-z_][\w:.-]*)/

const ATTR_RE = /([\w:]+)\s*=\s*"([^"]*)"/g

/** The attributes in double quotes, values as written: entities are not decoded. */
export function tagAttrs(tag: string): Record<string, string> {
  return Object.fromEntries(Array.from(tag.matchAll(ATTR_RE), ([, name, value]) => [name!, value!]))
}
