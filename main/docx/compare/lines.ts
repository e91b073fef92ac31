// Paragraphs of two versions made one, with what was changed in them recorded.

import { splitElement, type XmlChild } from '../../office-graphics/markup'
import { withoutBinding } from './controls'
import { LineWriter, linesXml } from './line-writer'
import { piecesOf } from './pieces'
import { samePieces, type Part } from './same-pieces'
import type { Story } from './story'

/** Usually one paragraph of each version; several where one was split or joined. The last ends are the same. */
export function mergedLines(olds: readonly string[], nows: readonly string[], story: Story): string {
  const old = olds.flatMap(xml => partsOf(xml, story, true))
  const now = nows.flatMap(xml => partsOf(xml, story, false))
  const propertiesAt = (part: Part | undefined): string => (part?.kind === 'end' ? part.properties : '')
  const writer = new LineWriter(story, { now: propertiesAt(now.at(-1)), old: propertiesAt(old.at(-1)) })
  writeMerged(old, now, writer, story)
  const { lines, isChanged } = writer.finish()
  return isChanged || nows.length !== 1 || olds.length !== 1 ? linesXml(lines, story) : nows[0]!
}

function partsOf(paragraph: string, story: Story, isOld: boolean): Part[] {
  const children = splitElement(paragraph, 'w:p')?.children ?? []
  const properties = children[0]?.name === 'w:pPr' ? children[0].xml : ''
  return [...piecesOf(children, xml => story.identity(xml, isOld)), { kind: 'end', key: '¶', properties }]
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
  const compared = old.filter(part => part.kind !== 'tag')
  const places = now.flatMap((part, index) => (part.kind === 'tag' ? [] : [index]))
  const pairs = samePieces(
    compared,
    places.map(index => now[index]!),
  )
  let [oldAt, newAt] = [0, 0]
  for (const [oldIndex, place] of [...pairs, [compared.length, places.length] as const]) {
    const newIndex = places[place] ?? now.length
    while (oldAt < oldIndex) writer.one(compared[oldAt++]!, 'del')
    while (newAt < newIndex) writer.one(now[newAt++]!, 'ins')
    if (newAt >= now.length) break
    const [before, after] = [compared[oldAt++]!, now[newAt++]!]
    if (before.kind === 'holder' && after.kind === 'holder') {
      const inner = new LineWriter(story, writer.ends)
      const pieces = (children: readonly XmlChild[], isOld: boolean): Part[] => piecesOf(children, xml => story.identity(xml, isOld))
      writeMerged(pieces(before.content, true), pieces(after.content, false), inner, story)
      const content = inner.content()
      writer.element((inner.isChanged ? withoutBinding(after.open) : after.open) + content + after.close, inner.isChanged)
    } else writer.same(before, after)
  }
}
