// A section may have headers and footers of its own, or show those of the section before it.

import type { StoryKey } from '../../../main/docx'
import { allStories, storyOf } from '../model/stories'
import type { DocsEditor } from './editor'
import { setReference } from './headers'
import { addStory, withoutSources } from './notes'

const KINDS = ['header', 'footer'] as const

export function hasOwnHeaders({ paged, view }: DocsEditor, index: number): boolean {
  const { doc } = view.state
  return (
    index > 0 &&
    KINDS.some(kind => paged.sections.usualHeader(doc, `${kind}s`, index) !== paged.sections.usualHeader(doc, `${kind}s`, index - 1))
  )
}

/** New ones begin as copies of those that the section has shown so far. */
export function setOwnHeaders({ paged, view, shown }: DocsEditor, index: number, isOwn: boolean): void {
  const { doc, schema, tr } = view.state
  for (const kind of KINDS) {
    const before = paged.sections.usualHeader(doc, `${kind}s`, index - 1)
    let story = before
    if (isOwn) {
      story = `header:new-${allStories(tr.doc).length}` satisfies StoryKey
      const shownStory = before && storyOf(doc, before)
      const content = shownStory ? withoutSources(shownStory.node.content) : schema.node('paragraph')
      addStory(tr, schema.node('story', { key: story }, content))
    }
    if (story) setReference(tr, { kind, type: 'default', lastBlockIndex: shown.sections[index]!.lastBlockIndex, story })
  }
  view.dispatch(tr)
}
