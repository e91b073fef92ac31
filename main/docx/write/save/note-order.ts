// The ids of notes, in the order in which the text names them. Some programs go by that order, whatever id a reference has: after a new
// note between others they would show each of them with the words of another. Separators and notices have ids among them, and a note with
// one of those would be shown as a line.

import type { ZipArchive } from '../../../files/zip'
import { elementsOf, findElements, readAttr, setAttrs, startTagOf, startTags } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'
import { NOTE_PART_PATH, isNote, type NoteKind } from '../../parts/notes'

/** `before` is the text as it was opened: a save that left its notes where they were leaves their ids alone, too. */
export async function putNotesInOrder(zip: ZipArchive, mainPath: string, before: string): Promise<void> {
  for (const [kind, path] of Object.entries(NOTE_PART_PATH) as [NoteKind, string][]) {
    const [mainXml, notesXml] = [await zip.text(mainPath), await zip.text(path)]
    if (mainXml === undefined || notesXml === undefined) continue
    const ids = idsNamed(mainXml, kind)
    const entries = elementsOf(notesXml, `w:${kind}`)
    const taken = new Set(entries.filter(entry => !isNote(entry)).map(idOf))
    const own = ids.filter(id => !taken.has(id))
    if (own.length === ids.length && ids.join() === idsNamed(before, kind).join()) continue
    const next = Math.max(0, ...entries.map(entry => Number(idOf(entry)) || 0)) + 1
    const others = Array.from({ length: ids.length - own.length }, (_, index) => String(next + index))
    const ordered = [...own, ...others].toSorted((one, other) => Number(one) - Number(other))
    const places = new Map(ids.map((id, index) => [id, ordered[index]!]))
    if (ids.every(id => places.get(id) === id)) continue
    zip.set(mainPath, withIds(mainXml, `w:${kind}Reference`, places))
    zip.set(path, withIds(notesXml, `w:${kind}`, places))
  }
}

function idOf(entry: string): string {
  return readAttr(startTagOf(entry), 'w:id') ?? ''
}

/** Each once. */
function idsNamed(mainXml: string, kind: NoteKind): string[] {
  return [...new Set(startTags(mainXml, `w:${kind}Reference`).map(tag => readAttr(tag, 'w:id') ?? ''))]
}

function withIds(xml: string, name: string, ids: ReadonlyMap<string, string>): string {
  const splices = findElements(xml, name).flatMap(({ from, to }) => {
    const entry = xml.slice(from, to)
    const id = isNote(entry) ? ids.get(idOf(entry)) : undefined
    const tag = startTagOf(entry)
    return id === undefined ? [] : [{ from, to: from + tag.length, insert: setAttrs(tag, { 'w:id': id }) }]
  })
  return applySplices(xml, splices)
}
