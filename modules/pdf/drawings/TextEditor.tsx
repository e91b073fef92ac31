// The field in which a text on the page is written, where it will stand.

import { inverse, mapPoint, turnedView } from '../engine/places'
import { TEXT_LEADING, type Drawing } from '../marking/drawings'
import { typedStep } from '../marking/typed-step'
import { useStrings } from '../../../page/strings'
import { whenLeft } from '../../editor'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { cssColor } from '../desk/css-color'
import { endsWriting } from '../desk/ends-writing'
import { focusPages } from '../desk/focus-pages'
import { laidText, roomOf } from './text-size'

interface TextEditorProps {
  desk: PdfDesk
  drawing: Extract<Drawing, { kind: 'text' }>
  scale: number
}

/**
 * The field holds no text of its own: each change goes to the drawing in the store and comes back
 * as its value.
 */
export function TextEditor({ desk: { marking, pdf, view }, drawing, scale }: TextEditorProps) {
  const t = useStrings(PDF_STRINGS)
  const { id, page, text, columnPt, sizePt, color, box, turns = 0 } = drawing
  const shape = pdf.pages[page]!
  // The box belongs to the page after the drawing's turns, but the field is placed on the page as
  // the file shows it. So the corner is mapped back, and the field itself is rotated by a quarter
  // for each turn.
  const [x, y] = mapPoint(inverse(turnedView(shape, turns)), [box[0], box[1]])
  return (
    <textarea
      autoFocus
      className="pdf-text-editor"
      aria-label={t('text')}
      placeholder={t('writeText')}
      style={{
        left: x * scale,
        top: y * scale,
        // Rounded letters may need a little more.
        [columnPt === undefined ? 'maxWidth' : 'width']: roomOf(drawing, shape) * scale + 1,
        rotate: `${-90 * turns}deg`,
        fontSize: sizePt * scale,
        lineHeight: TEXT_LEADING,
        color: cssColor(color),
      }}
      value={text}
      onChange={event => {
        const { value } = event.target
        // laidText wraps the lines again and fits the box around them, so the drawing is ready to
        // be shown as soon as the field goes.
        marking.changeDrawing(id, laidText(drawing, { text: value }, shape), typedStep('write', text, value))
      }}
      onBlur={event => {
        const { target: field, relatedTarget } = event
        whenLeft(field, relatedTarget, () => {
          // A text of nothing but blanks could not be seen or found again, so it is removed.
          if (field.value.trim() === '') marking.remove(id)
          // Another text may have been opened by then, and its field must stay.
          if (view.snapshot.writing === id) view.change({ writing: undefined })
        })
      }}
      onKeyDown={event => {
        if (!endsWriting(event)) return
        event.stopPropagation()
        // Taking away a field that has the focus would leave the focus nowhere, so it is handed to
        // the pages.
        view.change({ writing: undefined })
        focusPages()
      }}
    />
  )
}
