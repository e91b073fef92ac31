// What the assistant may do with the deck: look at its slides, and change them by the same operations as everybody.

import { useEffect, useMemo, useState } from 'react'
import type { EditOp, ShownSlide } from '../../../main/slides/host/channels'
import type { RenderNode } from '../../../main/slides/render/channels'
import type { Texts } from '../../../page/strings'
import type { AssistantTool } from '../../assistant'
import { emuRect, hasText, nameOf, ownNodes, plainText } from '../deck/nodes'
import { finishWork } from '../deck/open-deck'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from './desk'

/**
 * Used for the cut and in the description of the tool, so what the assistant is told and what it
 * gets agree.
 */
const MOST_SLIDES = 20

/**
 * There are no tools until the operations have been listed, as the description of edit_slides is
 * made of them. The memo also keeps the step that lives inside the tools: making them anew would
 * start a new step.
 */
export function useAssistantTools(desk: SlidesDesk, t: Texts<SlidesKey>): AssistantTool[] {
  const [operations, setOperations] = useState<readonly string[]>([])
  // The void keeps the promise from being returned to React, which expects a cleanup function or
  // nothing.
  useEffect(() => void desk.api.listOperations().then(setOperations), [desk])
  return useMemo(() => (operations.length > 0 ? assistantTools(desk, operations, t) : []), [desk, operations, t])
}

function assistantTools(desk: SlidesDesk, operations: readonly string[], t: Texts<SlidesKey>): AssistantTool[] {
  const { editor, text } = desk
  /** All that an answer changes is one step, unless somebody else has worked in between. */
  let step = { name: '', version: '' }
  // Changes when a slide is added, removed, moved or edited. Slides a and b give 'a 1,b 3', and
  // swapping them gives 'b 3,a 1'.
  const versionNow = (): string => editor.snapshot.deck.slides.map(({ id, version }) => `${id} ${version}`).join()
  return [
    {
      name: 'read_slides',
      label: t('readingSlides'),
      description:
        'Reads slides as JSON: their ids, and for each element its id ("el"), kind, text and box in EMU. ' +
        `At most ${MOST_SLIDES} slides at once. Call it before you change slides.`,
      inputSchema: {
        type: 'object',
        properties: { from: { type: 'integer', description: 'The number of the first slide, counted from 1' } },
        required: ['from'],
      },
      async run({ from }) {
        await finishWork(desk)
        // From a number to an index: 21 gives 20, so the slides numbered 21 to 40 are read. A
        // missing number or zero counts as 1, a negative one ends at index 0, and 2.7 is taken as
        // 2. Beyond the end the list is empty, but count still tells how many there are.
        const start = Math.max(0, Math.floor(Number(from) || 1) - 1)
        const slides = (await editor.readAll()).slice(start, start + MOST_SLIDES)
        const { size, slides: all } = editor.snapshot.deck
        return JSON.stringify({ count: all.length, size, slides: slides.map((slide, index) => describe(slide, start + index + 1)) })
      },
    },
    {
      name: 'edit_slides',
      label: t('changingSlides'),
      description:
        'Changes the presentation by a list of operations, all or none. Each is {"op": name, "target": {"slide": id, "el": id}, …fields}. ' +
        `Lengths are EMU.\n${operations.join('\n')}`,
      inputSchema: {
        type: 'object',
        properties: { ops: { type: 'array', items: { type: 'object' }, description: 'The operations in their order' } },
        required: ['ops'],
      },
      async run({ ops }) {
        await finishWork(desk)
        text.close()
        // Equal versions mean that nothing happened since the last edit of this tool, so its step
        // goes on. Otherwise a new one begins, and the work of others is not mixed into it.
        if (step.version !== versionNow()) step = { name: editor.newStep(), version: '' }
        const { applied, failures, records } = await editor.edit(ops as EditOp[], step.name)
        // Taken after the edit, so the tool's own change does not look like somebody else's next
        // time. It stands before the throw, so it is noted after failures too.
        step.version = versionNow()
        // Each failure keeps the index of its operation, so the assistant can tell which one to
        // correct.
        if (failures) throw new Error(failures.map(({ index, error }) => `[${index}] ${error}`).join('\n'))
        return JSON.stringify({ applied, created: records?.flatMap(({ created }) => created ?? []) })
      },
    },
  ]
}

/**
 * Lists the slide's own nodes, with boxes converted to EMU, the unit that edit_slides takes. An
 * element without words has no text field at all.
 */
function describe({ id, slide }: ShownSlide, number: number): object {
  const element = (node: RenderNode): object => {
    const { x, y, w, h } = node.box
    const words = hasText(node) ? plainText(node) : ''
    return { el: nameOf(node), kind: node.type, ...(words && { text: words }), box: emuRect({ x, y, w, h }, slide) }
  }
  return { number, slide: id, elements: ownNodes(slide).map(element) }
}
