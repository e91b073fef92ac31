// The numbering part: for each list instance its levels, taken from its abstract definition and changed by its overrides.

import type { ZipArchive } from '../../files/zip'
import { customEnumItems } from '../../office-graphics/lists'
import { firstElement, firstTag, readAttr } from '../../office-graphics/markup'
import { attrsOf, childrenOf, findChild, findChildren, integerOf, nameOf, xmlParser, type XNode } from '../../office-graphics/xml'
import { present, type ListKind, type NumberingDefinition, type NumberingLevel } from '../model'
import { boolProp, filled, intValOf, onOffOf, positive, valOf } from './formats/property-values'

/**
 * Both maps are keyed by `w:numId` and filled together, so an id found in one is in the other.
 */
export interface Numbering {
  /** Kind of each instance, by its first level. */
  formats: Map<string, ListKind>
  defs: Map<string, NumberingDefinition>
}

interface AbstractDefinition {
  /**
   * By `w:ilvl`, from 0. `resolveStyleLinks` replaces this map, so it is complete only after that
   * call.
   */
  levels: Map<number, NumberingLevel>
  /** The numbering style whose levels it takes over, and the one that it defines. */
  numStyleLink?: string
  styleLink?: string
}

/**
 * Counts the definition that a chain starts from, so at most 99 links are followed.
 */
const MAX_STYLE_LINKS = 100

/**
 * Without the part or its root element both maps come back empty. If two instances share an id,
 * the later one wins.
 */
export async function parseNumbering(zip: ZipArchive): Promise<Numbering> {
  const numbering: Numbering = { formats: new Map(), defs: new Map() }
  const xml = await zip.text('word/numbering.xml')
  const root = xml === undefined ? undefined : xmlParser.parse(xml).find(node => 'w:numbering' in node)
  if (!root) return numbering

  // The styles part is opened only when a format spells numbers out as words, the one case here
  // that asks for a language.
  const language = /"(?:cardinal|ordinal)Text"/.test(xml!) ? await languageOf(zip) : undefined
  const abstracts = new Map<string, AbstractDefinition>()
  for (const node of findChildren(root, 'w:abstractNum')) {
    const id = attrsOf(node)['w:abstractNumId']
    if (id !== undefined) abstracts.set(id, readAbstract(node))
  }
  // Has to run before the instances are read, since each copies the levels of its abstract
  // definition as they are at that moment.
  resolveStyleLinks([...abstracts.values()])

  for (const node of findChildren(root, 'w:num')) {
    const definition = readInstance(node, abstracts)
    if (!definition) continue
    // Each level is replaced by a copy, because instances of one abstract definition share the
    // level objects. Setting a key that the map already has adds no entry, so the loop over it
    // still ends.
    if (language) for (const [ilvl, level] of definition.levels) definition.levels.set(ilvl, { ...level, language })
    numbering.defs.set(definition.numId, definition)
    // An instance without a first level counts as ordered.
    numbering.formats.set(definition.numId, definition.levels.get(0)?.numFmt === 'bullet' ? 'bullet' : 'ordered')
  }
  return numbering
}

/** The document's own. */
async function languageOf(zip: ZipArchive): Promise<string | undefined> {
  const defaults = firstElement((await zip.text('word/styles.xml')) ?? '', 'w:docDefaults')
  return readAttr(firstTag(defaults ?? '', 'w:lang'), 'w:val')
}

function parseNumberingLevel(level: XNode): NumberingLevel {
  const { numFmt = 'decimal', customFormat } = numFmtOfLevel(level)
  const pPr = findChild(level, 'w:pPr') ?? {}
  const indent = attrsOf(findChild(pPr, 'w:ind') ?? {})
  // Only the first tab stop of the level is used.
  const [tab] = findChildren(findChild(pPr, 'w:tabs') ?? {}, 'w:tab').map(attrsOf)
  const rPr = findChild(level, 'w:rPr') ?? {}
  const fonts = attrsOf(findChild(rPr, 'w:rFonts') ?? {})
  // A hanging indent rules out a first-line one: `firstLine` is read only when this is empty, as
  // with `w:hanging="0"` beside `w:firstLine="2"`, which gives 2.
  const hanging = positive(integerOf(indent['w:hanging']))
  return present<NumberingLevel>({
    numFmt,
    lvlText: valOf(level, 'w:lvlText') ?? '',
    start: intValOf(level, 'w:start') ?? 0,
    customFormat,
    isLegal: boolProp(level, 'w:isLgl') || undefined,
    restartsBelow: intValOf(level, 'w:lvlRestart'),
    suff: (['space', 'nothing', 'tab'] as const).find(suff => suff === valOf(level, 'w:suff')),
    endsAtPlace: /^(?:right|end)$/.test(valOf(level, 'w:lvlJc') ?? '') || undefined,
    indentLeft: positive(integerOf(indent['w:left'] ?? indent['w:start'])),
    hanging,
    firstLine: hanging ? undefined : positive(integerOf(indent['w:firstLine'])),
    tabTwips: positive(integerOf(tab?.['w:pos'])),
    szHalfPoints: positive(intValOf(rPr, 'w:sz')),
    font: filled(fonts['w:ascii'] ?? fonts['w:hAnsi'] ?? fonts['w:eastAsia']),
    color: filled(valOf(rPr, 'w:color')),
    bold: onOffOf(rPr, 'w:b'),
    italic: onOffOf(rPr, 'w:i'),
    caps: onOffOf(rPr, 'w:caps'),
  })
}

/** Newer formats stand in a choice, with an older one for those who do not know them. */
function numFmtOfLevel(level: XNode): { numFmt?: string; customFormat?: string } {
  const own = findChild(level, 'w:numFmt')
  if (own) return { numFmt: attrsOf(own)['w:val'] }
  const alternatives = childEndingWith(level, ':AlternateContent') ?? {}
  const { 'w:val': chosen, 'w:format': format } = attrsOf(findChild(childEndingWith(alternatives, ':Choice') ?? {}, 'w:numFmt') ?? {})
  // A custom format is taken only if its items can be read. `A, B, ...` is kept as custom, while a
  // lone `A` drops to the format in the fallback.
  if (chosen === 'custom' && format !== undefined && customEnumItems(format)) return { numFmt: chosen, customFormat: format }
  if (chosen !== undefined && chosen !== 'custom') return { numFmt: chosen }
  return { numFmt: valOf(childEndingWith(alternatives, ':Fallback') ?? {}, 'w:numFmt') }
}

function readAbstract(node: XNode): AbstractDefinition {
  const levels = new Map<number, NumberingLevel>()
  for (const level of findChildren(node, 'w:lvl')) {
    const ilvl = integerOf(attrsOf(level)['w:ilvl'])
    // A level without a readable `w:ilvl` is skipped, and of two with the same one the later
    // stays.
    if (ilvl !== undefined) levels.set(ilvl, parseNumberingLevel(level))
  }
  return { levels, numStyleLink: valOf(node, 'w:numStyleLink'), styleLink: valOf(node, 'w:styleLink') }
}

/** A definition may point to a style that another one defines, and so on; damaged files point in circles, or on and on. */
function resolveStyleLinks(definitions: readonly AbstractDefinition[]): void {
  // If several definitions claim one style, the last is the one found.
  const byStyle = new Map(
    definitions.flatMap(definition => (definition.styleLink === undefined ? [] : [[definition.styleLink, definition]])),
  )
  for (const definition of definitions) {
    // Holds every definition passed on this walk. Meeting one again ends it, so a definition that
    // links to itself keeps just its own levels.
    const met = new Set([definition])
    let source = definition
    while (source.numStyleLink !== undefined && met.size < MAX_STYLE_LINKS) {
      const next = byStyle.get(source.numStyleLink)
      if (!next || met.has(next)) break
      met.add(next)
      source = next
    }
    // Own levels come last and so win over those from the end of the chain. With level 1 of its
    // own and levels 0 and 1 at the source, a definition ends with the source's 0 and its own 1.
    // The new map leaves the source's untouched.
    if (source !== definition) definition.levels = new Map([...source.levels, ...definition.levels])
  }
}

function readInstance(num: XNode, abstracts: ReadonlyMap<string, AbstractDefinition>): NumberingDefinition | undefined {
  const numId = attrsOf(num)['w:numId']
  const abstractNumId = valOf(num, 'w:abstractNumId')
  if (!numId || abstractNumId === undefined) return undefined
  // A copy, so that overrides stay with this instance. An unknown abstract id gives an empty map,
  // and the instance is still returned.
  const levels = new Map(abstracts.get(abstractNumId)?.levels)
  // Kept apart from the levels: a level that starts at 3 with an override of 5 still says 3 in
  // `levels`, and whoever counts must look here too.
  const startOverrides = new Map<number, number>()
  for (const override of findChildren(num, 'w:lvlOverride')) {
    const ilvl = integerOf(attrsOf(override)['w:ilvl'])
    if (ilvl === undefined) continue
    const start = intValOf(override, 'w:startOverride')
    if (start !== undefined) startOverrides.set(ilvl, start)
    const level = findChild(override, 'w:lvl')
    // The override takes the place of the whole level. What it leaves out falls to the defaults,
    // not to the abstract definition.
    if (level) levels.set(ilvl, parseNumberingLevel(level))
  }
  return { numId, abstractNumId, levels, startOverrides }
}

/**
 * Matches whatever prefix the file gives the namespace. The first such child wins.
 */
function childEndingWith(node: XNode, ending: string): XNode | undefined {
  return childrenOf(node).find(child => nameOf(child)?.endsWith(ending))
}
