// The words that a saved document must hold: all text on the pages, in its order, with notes, headers and comments.

import type { Node } from 'prosemirror-model'
import { lettersOf, type CommentRecord, type ShownWords } from '../../../main/docx'
import type { HeaderChoices } from '../records/messages'
import { oncePerNode } from './once-per-node'
import { allStories, bodyOf, noteReferences, storyKind } from './stories'

export function shownWords(doc: Node, comments: readonly CommentRecord[]): ShownWords {
  const numbered = new Set(noteReferences(doc).map(({ key }) => key))
  const shown = new Set((doc.attrs.headers as HeaderChoices | null)?.references.map(({ story }) => story))
  // A note without a number is not saved, and neither is a new header that no page shows any more.
  const stories = allStories(doc).filter(({ key, node }) =>
    storyKind(key) === 'header' ? shown.has(key) || node.attrs.source : numbered.has(key),
  )
  // What the page cannot edit is settled when it is saved.
  const read = doc.attrs.settled === null ? wordsIn : editableWordsIn
  return {
    body: bodyOf(doc).children.flatMap(read),
    beside: [...stories.map(({ node }) => read(node)), ...comments.map(({ text }) => [lettersOf(text)])],
  }
}

const wordsIn = oncePerNode(block => piecesIn(block, false))
const editableWordsIn = oncePerNode(block => piecesIn(block, true))

/** Text without a break: what is one piece, such as a field, may say something else in the file. */
function piecesIn(block: Node, isEditable: boolean): readonly string[] {
  const pieces: string[] = []
  const add = (text: string): void => {
    if (text) pieces.push(lettersOf(text))
  }
  const read = (node: Node): void => {
    if (isEditable && node.attrs.isLocked) return
    let text = ''
    for (const child of node.children) {
      if (child.isText) text += child.text
      else {
        add(text)
        text = ''
        read(child)
      }
    }
    add(text)
  }
  read(block)
  return pieces
}
