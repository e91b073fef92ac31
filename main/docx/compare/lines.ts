// Paragraphs of two versions made one, with what was changed in them recorded.

import { rawAttr, setAttrs, splitElement, type XmlChild } from '../../office-graphics/markup'
import { withoutBinding } from './controls'
import { LineWriter, linesXml } from './line-writer'
import { piecesOf } from './pieces'
import { samePieces, type Part } from './same-pieces'
import type { Story } from './story'

/** Usually one paragraph of each version; several where one was split or joined. The last ends are the same. */
export function mergedLines(olds: readonly string[], nows: readonly string[], story: Story): string {
  const { old, now, hasOldMarks } = withOldMarks(
    olds.flatMap(xml => partsOf(xml, story, true)),
    nows.flatMap(xml => partsOf(xml, story, false)),
    olds.length > nows.length,
    story,
  )
  const propertiesAt = (part: Part | undefined): string => (part?.kind === 'end' ? part.properties : '')
  const writer = new LineWriter(story, { now: propertiesAt(now.at(-1)), old: propertiesAt(old.at(-1)) })
  writeMerged(old, now, writer, story)
  const { lines, isChanged } = writer.finish()
  return isChanged || hasOldMarks || nows.length !== 1 || olds.length !== 1 ? linesXml(lines, story) : nows[0]!
}

function partsOf(paragraph: string, story: Story, isOld: boolean): Part[] {
  const children = splitElement(paragraph, 'w:p')?.children ?? []
  const properties = children[0]?.name === 'w:pPr' ? children[0].xml : ''
  return [...piecesOf(children, xml => story.identity(xml, isOld)), { kind: 'end', key: '¶', properties }]
}

/**
 * References of the old version need their bookmarks again when the changes are rejected. So those stay that the new one has no more, and
 * where paragraphs were joined, all have the place that they had before: the number there is the same for the new version.
 */
function withOldMarks(
  old: readonly Part[],
  now: readonly Part[],
  areJoined: boolean,
  story: Story,
): { old: Part[]; now: Part[]; hasOldMarks: boolean } {
  const [oldMarks, newMarks] = [marksIn(old), marksIn(now)]
  const taken = new Set<string>()
  const numbers = new Map<string, number>()
  for (const [id, name] of oldMarks) {
    const here = story.targets.get(name)
    if (here !== 'old' && !(areJoined && here === 'both' && [...newMarks.values()].includes(name))) continue
    taken.add(name)
    numbers.set(id, story.newNumber())
  }
  const numberOf = (part: Part): number | undefined => (part.kind === 'tag' ? numbers.get(markIdOf(part)) : undefined)
  return {
    old: old.flatMap((part): Part[] => {
      if (part.kind !== 'tag') return [part]
      const number = numberOf(part)
      return number === undefined ? [] : [{ ...part, xml: setAttrs(part.xml, { 'w:id': number }) }]
    }),
    now: taken.size === 0 ? [...now] : now.filter(part => part.kind !== 'tag' || !taken.has(newMarks.get(markIdOf(part)) ?? '')),
    hasOldMarks: taken.size > 0,
  }
}

/** Names of the bookmarks that begin and end among the parts, by their ids. */
function marksIn(parts: readonly Part[]): Map<string, string> {
  const tags = parts.flatMap(part => (part.kind === 'tag' && part.key.startsWith('w:bookmark') ? part : []))
  const ends = new Set(tags.flatMap(tag => (tag.key === 'w:bookmarkEnd' ? markIdOf(tag) : [])))
  return new Map(
    tags.flatMap(tag => {
      const [id, name] = [markIdOf(tag), rawAttr(tag.xml, 'w:name')]
      return name !== undefined && ends.has(id) ? [[id, name]] : []
    }),
  )
}

/** Comments have numbers of their own. */
function markIdOf(part: Part): string {
  return part.kind === 'tag' && part.key.startsWith('w:bookmark') ? (rawAttr(part.xml, 'w:id') ?? '') : ''
}

/** Joints, and the last end, are in both; between two of them lies what is compared. */
function writeMerged(old: readonly Part[], now: readonly Part[], writer: LineWriter, story: Story): void {
  const jointsIn = (parts: readonly Part[]): string => parts.flatMap(part => (part.kind === 'joint' ? part.key : [])).join()
  // Damaged fields may differ in theirs. Then they are pieces like others.
  const isAlike = jointsIn(old) === jointsIn(now)
  const [oldStretches, newStretches] = [cutAtJoints(old, isAlike), cutAtJoints(now, isAlike)]
  for (const [index, [newPieces, newJoint]] of newStretches.entries()) {
    const [oldPieces, oldJoint] = oldStretches[index] ?? [[], undefined]
    writeStretch(oldPieces, newPieces, writer, story)
    if (newJoint) writer.same(oldJoint ?? newJoint, newJoint)
  }
}

function cutAtJoints(parts: readonly Part[], isAlike: boolean): [Part[], Part | undefined][] {
  const stretches: [Part[], Part | undefined][] = [[[], undefined]]
  for (const [index, part] of parts.entries()) {
    if ((isAlike && part.kind === 'joint') || (part.kind === 'end' && index === parts.length - 1)) {
      stretches.at(-1)![1] = part
      stretches.push([[], undefined])
    } else stretches.at(-1)![0].push(part)
  }
  return stretches
}

function writeStretch(old: readonly Part[], now: readonly Part[], writer: LineWriter, story: Story): void {
  const compared: Part[] = []
  const marksBefore: Part[][] = [[]]
  for (const part of old) {
    if (part.kind === 'tag') marksBefore.at(-1)!.push(part)
    else {
      compared.push(part)
      marksBefore.push([])
    }
  }
  const places = now.flatMap((part, index) => (part.kind === 'tag' ? [] : [index]))
  const pairs = samePieces(
    compared,
    places.map(index => now[index]!),
  )
  let [oldAt, newAt] = [0, 0]
  const nextOld = (): Part | undefined => {
    for (const mark of marksBefore[oldAt]!) writer.one(mark, 'ins')
    return compared[oldAt++]
  }
  for (const [oldIndex, place] of [...pairs, [compared.length, places.length] as const]) {
    const newIndex = places[place] ?? now.length
    while (oldAt < oldIndex) writer.one(nextOld()!, 'del')
    while (newAt < newIndex) writer.one(now[newAt++]!, 'ins')
    const [before, after] = [nextOld(), now[newAt++]]
    if (!before || !after) break
    if (before.kind === 'holder' && after.kind === 'holder') {
      const inner = new LineWriter(story, writer.ends)
      const pieces = (children: readonly XmlChild[], isOld: boolean): Part[] => piecesOf(children, xml => story.identity(xml, isOld))
      writeMerged(withoutMarks(pieces(before.content, true)), pieces(after.content, false), inner, story)
      const content = inner.content()
      writer.element((inner.isChanged ? withoutBinding(after.open) : after.open) + content + after.close, inner.isChanged)
    } else writer.same(before, after)
  }
}

function withoutMarks(parts: readonly Part[]): Part[] {
  return parts.filter(part => part.kind !== 'tag')
}
