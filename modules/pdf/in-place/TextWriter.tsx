// The field in which a paragraph of the page is written, over the place where it stands.

import { useEffect, useEffectEvent, useRef, type CSSProperties } from 'react'
import { useStrings } from '../../../page/strings'
import { whenLeft } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { cssColor } from '../desk/css-color'
import type { Box } from '../engine/messages'
import { Steps, typedStep } from '../marking/typed-step'
import { endsWriting } from '../desk/ends-writing'
import { focusPages } from '../desk/focus-pages'
import { leadingOf, lowered, type TextChange } from '../content/content-changes'
import { endOfLines, fontOf, keepText, keepWritten, rewritten, spacingOf } from './edit-text'
import { giveRoom } from './shown-texts'

interface TextWriterProps {
  desk: PdfDesk
  text: TextChange
  /** Of its letters, when the field opens. */
  selected: readonly [from: number, to: number] | undefined
  /** In CSS pixels for each point. */
  scale: number
}

/**
 * The textarea is uncontrolled: newText only seeds it, and later drawings leave its words and
 * caret alone. Each input goes to the view's editing as `written`; it reaches the document's
 * changes when a new step begins, on blur, or when the field is taken away.
 */
export function TextWriter({ desk, text, selected, scale }: TextWriterProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const typed = useRef({ text: text.newText, steps: new Steps() })
  // An effect event sees the latest text without making it a reason to run again. Since
  // defaultValue no longer acts on a mounted field, the words after a step back are put in by
  // hand, before the selection, whose places count in the new words.
  const show = useEffectEvent(() => {
    // A step back has changed the words.
    if (selected && field.current!.value !== text.newText) field.current!.value = text.newText
    if (selected) field.current!.setSelectionRange(...selected)
    typed.current = { text: text.newText, steps: new Steps() }
  })
  // The array's identity decides, not its numbers: stepWhileWriting builds a new one for each
  // step, while typing and keepWritten pass the old one on, so the caret is not thrown back.
  useEffect(() => show(), [selected])
  // The page goes when its user scrolls on, and takes the field along without a word.
  useEffect(() => () => keepWritten(desk), [desk])
  const { view } = desk
  const t = useStrings(PDF_STRINGS)
  const { lines, fullTo, turn, newText } = text
  const looks = { ...text.looks, ...text.newLooks }
  // The leftmost line sets the edge and textIndent carries the rest: a first line at 90 above
  // others at 72 gives 72 and an indent of 18.
  const left = Math.min(...lines.map(({ box }) => box[0]))
  // The first line is centred on its box: from 100 to 110 with a leading of 14, the field begins
  // at 100 + (10 - 14) / 2 = 98.
  const [, top, , bottom] = lowered(lines[0]!.box, text.downPt)
  const leading = turn ? lines[0]!.box[2] - left : Math.max(leadingOf(text), looks.sizePt)
  const hasEdge = fullTo !== undefined || lines.length > 1
  return (
    <textarea
      ref={field}
      data-typed
      autoFocus
      className="pdf-writer"
      aria-label={t('editText')}
      spellCheck
      defaultValue={newText}
      style={{
        ...(turn
          ? turnedPlace(lines[0]!.box, turn, scale)
          : {
              left: left * scale,
              top: (top + (bottom - top - leading) / 2) * scale,
              [hasEdge ? 'width' : 'maxWidth']: (endOfLines(desk, text) - left + 2) * scale,
            }),
        font: fontOf(looks, scale),
        lineHeight: `${leading * scale}px`,
        letterSpacing: spacingOf(text) * scale,
        color: cssColor(looks.color),
        textIndent: (lines[0]!.box[0] - left) * scale,
        textAlign: fullTo === undefined ? undefined : 'justify',
      }}
      onInput={({ currentTarget }) => {
        const { value } = currentTarget
        // Must come before the new words go into the view: keepWritten stores what stood there
        // until now, which closes the earlier step.
        if (!typed.current.steps.goesOn(typedStep('write', typed.current.text, value))) keepWritten(desk)
        typed.current.text = value
        // Read only now, because keepWritten may just have replaced it; an older copy would bring
        // back the text from before.
        const { editing } = view.snapshot
        if (editing?.kind !== 'text' || editing.text.id !== text.id) return
        view.change({ editing: { ...editing, written: rewritten(desk, text, value) } })
      }}
      onBlur={event => {
        const { target, relatedTarget } = event
        // The same object stands for "nothing changed", which both comparisons with text below
        // rely on.
        const change = target.value === newText ? text : rewritten(desk, text, target.value)
        if (change !== text) keepText(desk, change)
        // Builds the state anew, without `written` and `selected`, so that keepWritten finds
        // nothing left over when the field goes. If another text is open by now, it is left alone.
        const go = (isWriting: boolean): void => {
          const { editing } = view.snapshot
          if (editing?.kind === 'text' && editing.text.id === text.id) view.change({ editing: { kind: 'text', text: change, isWriting } })
        }
        go(true)
        // Writing ends before room is made, since giveRoom passes on whatever editing state it
        // finds.
        whenLeft(target, relatedTarget, () => {
          go(false)
          if (change !== text) void giveRoom(desk, change)
        })
      }}
      onKeyDown={event => {
        if (!endsWriting(event)) return
        event.stopPropagation()
        focusPages()
      }}
    />
  )
}

/** The field begins where the text does, and runs its way. */
function turnedPlace([left, top, right, bottom]: Box, turn: 'up' | 'down', scale: number): CSSProperties {
  // The corner where the first letter begins: for [50, 100, 62, 300], text that runs up starts at
  // 50, 300 and text that runs down at 62, 100. Turning about that corner keeps it in place.
  const [x, y, degrees] = turn === 'up' ? [left, bottom, -90] : [right, top, 90]
  return { left: x * scale, top: y * scale, transform: `rotate(${degrees}deg)`, transformOrigin: '0 0', whiteSpace: 'pre' }
}
