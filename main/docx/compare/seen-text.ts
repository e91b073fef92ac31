// The text of an element as far as two versions of it are told apart by it.

/** Stops of tabs have attributes. */
const SEEN =
  /<w:t(?:\s[^<>]*)?>([^<]*)<|<w:(tab(?=\s*\/?>)|br|cr|drawing|pict|object|footnoteReference|endnoteReference)(?=[\s/>])|<(m:oMath)(?=[\s/>])|<\/w:(p)>/g

/** Entities stay: they are the same in both versions. */
export function textOf(xml: string): string {
  let text = ''
  for (const [, letters, thing, formula, end] of xml.matchAll(SEEN))
    text += letters ?? (thing === 'tab' || end ? '\t' : ` ${thing ?? formula} `)
  return text.trimEnd()
}
