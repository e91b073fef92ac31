import type { SlideDetails, TextParagraph } from '../../../main/hosts/slides/channels'
import { useStore } from '../../editor'
import type { SlidesDesk } from './desk'
import type { DeckEditor } from '../deck/deck-editor'
import { hasText, nameOf } from '../deck/nodes'
import { useAnswer } from '../deck/use-answer'

/** What no drawing tells of the slide on the canvas. Nothing until the host has answered. */
export function useSlideDetails(editor: DeckEditor): SlideDetails | undefined {
  const slideId = useStore(editor.store, snapshot => snapshot.slideId)
  const answer = useAnswer(editor, '', async id => ({ id, details: await editor.api.readSlideDetails(id) }))
  return answer?.id === slideId ? (answer?.details ?? undefined) : undefined
}

/** The paragraph at the cursor, or the first one of what is selected, with all that it inherits. */
export function useParagraph({ editor, text }: SlidesDesk): TextParagraph | undefined {
  const written = useStore(text.store, ({ text: open }) => open?.paragraphs[open.range.head.para])
  const name = useStore(editor.store, () => {
    const found = editor.selection.find(({ node }) => hasText(node))
    return found && [nameOf(found.node), found.group ? nameOf(found.group) : ''].join(' ')
  })
  const paragraphs = useAnswer(editor, name, (slide, names) => {
    const [el, group] = names.split(' ') as [string, string]
    return editor.api.readText({ slide, el, ...(group !== '' && { group }) })
  })
  return written ?? paragraphs?.[0]
}
