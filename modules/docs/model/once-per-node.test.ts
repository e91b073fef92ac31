/*
 * Checks that the places found through inAllBlocks still point at their commas after each of a
 * chain of edits, and counts how many blocks were read again.
 */
import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { testDocument } from '../../../test/fakes/docs-document'
import { inAllBlocks } from './once-per-node'

const { state } = await testDocument()

test('what stands in blocks has its place after any edit, and only changed blocks are read', () => {
  let read = 0
  const commas = inAllBlocks(({ textContent }) => {
    read++
    // The text of a block begins one place after the block itself, so index 0 is at 1.
    return Array.from(textContent.matchAll(/,/g), ({ index }) => ({ at: index + 1 }))
  })
  const textAt = (doc: Node): string[] => commas(doc).map(({ at }) => doc.textBetween(at, at + 1))
  let now = state('a,\nb,c,\n,d\ne,')
  expect([textAt(now.doc), read]).toEqual([Array(5).fill(','), 4])
  // Each edit works on the result of the one before, so their order matters. A split reads both
  // halves; deleting the first block reads none, as the others only move.
  const edits: [edit: (tr: Transaction) => Transaction, found: number, read: number][] = [
    [tr => tr.insertText('much more text', 6), 5, 1],
    [tr => tr.insertText(',', 1), 6, 1],
    [tr => tr.split(2), 6, 2],
    [tr => tr.delete(1, 12), 4, 1],
    [tr => tr.insert(0, now.doc.child(1)), 5, 1],
    [tr => tr.delete(0, tr.doc.child(0).nodeSize), 4, 0],
  ]
  for (const [edit, found, asked] of edits) {
    read = 0
    now = now.apply(edit(now.tr))
    expect([textAt(now.doc), read], now.doc.toString()).toEqual([Array(found).fill(','), asked])
  }
})
