// The field in which a text on the page is written, where it will stand.

import { TEXT_LEADING, type Drawing } from '../../marking/drawings'
import { useStrings } from '../../../../page/strings'
import { PDF_STRINGS } from '../../strings'
import type { PdfDesk } from '../desk'
import { cssColor } from '../css-color'
import { boxOfText } from './text-size'

interface TextEditorProps {
  desk: PdfDesk
  drawing: Extract<Drawing, { kind: 'text' }>
  /**
   * Turns points into pixels on the screen: at 1.5 a text of 12 pt is written at 18 px.
   */
  scale: number
}

/**
 * Unlike the note field, this one is controlled: each keystroke goes into the drawing, and the
 * text comes back from there.
 */
export function TextEditor({ desk: { marking, view }, drawing, scale }: TextEditorProps) {
  const t = useStrings(PDF_STRINGS)
  const { id, text, sizePt, color, box } = drawing
  const [left, top] = box
  return (
    <textarea
      autoFocus
      className="pdf-text-editor"
      aria-label={t('text')}
      placeholder={t('writeText')}
      style={{ left: left * scale, top: top * scale, fontSize: sizePt * scale, lineHeight: TEXT_LEADING, color: cssColor(color) }}
      value={text}
      onChange={event => {
        const { value } = event.target
        // The upper left corner stays put while the box grows or shrinks with the text; a line
        // break adds `sizePt * TEXT_LEADING` to its height.
        marking.changeDrawing(id, { text: value, box: boxOfText(left, top, value, sizePt) }, 'write')
      }}
      onBlur={() => {
        // Spaces and line breaks alone count as nothing, since such a drawing could not be seen on
        // the page.
        if (text.trim() === '') marking.remove(id)
        // If another text has been taken up already, `writing` holds its id, and clearing that
        // would close the wrong field.
        if (view.snapshot.writing === id) view.change({ writing: undefined })
      }}
      onKeyDown={event => {
        if (event.key !== 'Escape' && !(event.key === 'Enter' && event.ctrlKey)) return
        // Keeps the key from the handlers further up, where Escape has a meaning of its own.
        event.stopPropagation()
        view.change({ writing: undefined })
        // Gives the focus back to the pages, so that keys work there again, without making them
        // jump.
        document.querySelector<HTMLElement>('.pdf-column')?.focus({ preventScroll: true })
      }}
    />
  )
}
