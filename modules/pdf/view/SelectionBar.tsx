// What can be done to the selected words, mark or drawing, in a small bar above them.

import { ChevronDown, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, PopoverButton } from '../../../page/ui'
import { CommandIcon, CommandWord, useStore } from '../../editor'
import { EditingTools } from '../in-place/EditingTools'
import type { Drawing } from '../marking/drawings'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from '../commands/commands'
import type { PdfDesk } from '../desk/desk'
import { laidText } from '../drawings/text-size'
import { heldMark } from '../marks/held-mark'
import { MarkTools } from '../marks/MarkTools'
import { HighlightColors, LineWidths, PenColors, TextSizes, Opacities } from '../marks/looks'

/**
 * The bar's top is set this far above the selection, so the distance has to hold the bar's own
 * height as well. The same amount is kept free at the bottom when the bar goes below.
 */
const GAP_PX = 44
/** Between the bar and the edge of the window, as in the style sheet, or the text above it. */
const EDGE_PX = 8

/** The bar comes when the mouse is released, never takes the focus, and goes with scrolling. */
export function SelectionBar({ desk, commands }: { desk: PdfDesk; commands: PdfCommands }) {
  const { marking, pdf, view } = desk
  const t = useStrings(PDF_STRINGS)
  const [place, setPlace] = useState<{ left: number; top: number }>()
  const selected = useStore(view, state => state.selected)
  const editing = useStore(view, state => state.editing)
  const hasWords = useStore(view, ({ selection }) => selection !== undefined)
  const changes = useStore(marking.store, state => state.changes)
  // Looked up by id in the current changes, so a drawing removed by undo comes out undefined even
  // while its id is still selected.
  const drawing = changes.drawings.find(({ id }) => id === selected)
  const mark = heldMark(desk, selected, changes)
  useEffect(() => {
    // PageColumn is rendered by the same parent, and effects run after the whole tree is in the
    // document, so the column is there to be found.
    const column = document.querySelector<HTMLElement>('.pdf-column')!
    const hide = (): void => setPlace(undefined)
    const show = (): void => {
      // The place is measured from what is drawn, not from the store: without a selected or framed
      // element on the page the bar hides.
      const target = column.querySelector('.pdf-selected, .pdf-frame')
      if (!target || pdf.isProtected) return hide()
      const [box, content] = [target.getBoundingClientRect(), column.parentElement!.getBoundingClientRect()]
      // Both are measured from the top of the content. A selection from 30 to 50 gives above -14
      // and below 58, so the bar goes below if the content is high enough. One from 200 to 220
      // gives 156, and the bar goes above.
      const [above, below] = [box.top - content.top - GAP_PX, box.bottom - content.top + EDGE_PX]
      // Where there is no room above it, the bar would cover what it is for.
      const isBelow = above < 0 && below < content.height - GAP_PX
      // With no room on either side, as for a selection taller than the window, the bar stays 8
      // pixels from the top and overlaps it.
      setPlace({ left: Math.max(0, box.left - content.left - EDGE_PX), top: isBelow ? below : Math.max(EDGE_PX, above) })
    }
    // The selection is drawn by then.
    const released = (): void => void requestAnimationFrame(show)
    // With the keyboard, words are complete when Shift is let go, so the bar does not jump about
    // while the selection grows. Without words, releasing an arrow key counts if something is
    // selected, as it may have moved.
    const moved = ({ key }: KeyboardEvent): void => {
      const { selected: held, selection } = view.snapshot
      if (selection ? key === 'Shift' : key.startsWith('Arrow') && held !== undefined) released()
    }
    // A ResizeObserver also reports once when it starts to observe, so a selection that already
    // exists gets its bar without any event.
    const resized = new ResizeObserver(released)
    resized.observe(column)
    column.addEventListener('keyup', moved)
    column.addEventListener('pointerup', released)
    column.addEventListener('click', released)
    // Pressing hides the bar, so it does not stand in the way of a drag; letting go measures anew.
    column.addEventListener('pointerdown', hide)
    column.addEventListener('scroll', hide)
    // These cover changes that come without a pointer or key event in the column. When the words
    // are gone, measuring again hides the bar or moves it to what is still framed.
    const endWatches = [
      view.watch(
        ({ selection }) => selection === undefined,
        isGone => isGone && released(),
      ),
      // The selection may have come from the keyboard, or from a tool.
      view.watch(state => state.selected, released),
      view.watch(state => state.writing, released),
      view.watch(state => state.editing, released),
    ]
    // Undoes each registration above; a listener added there needs its counterpart here, or it
    // would go on setting the place after the bar is gone.
    return () => {
      resized.disconnect()
      column.removeEventListener('keyup', moved)
      column.removeEventListener('pointerup', released)
      column.removeEventListener('click', released)
      column.removeEventListener('pointerdown', hide)
      column.removeEventListener('scroll', hide)
      for (const end of endWatches) end()
    }
  }, [pdf, view])
  // What was selected may have been taken back.
  if (!place || !(drawing ?? mark ?? editing ?? hasWords)) return null
  // One kind of tools at a time: a drawing comes before a mark, a mark before text being edited,
  // and plain words come last. Preventing mousedown keeps focus and text selection where they are,
  // which the commands for words need.
  return (
    <div className="pdf-selection-place" style={{ top: place.top }}>
      {/* It gives way where the bar would not fit behind it. */}
      <div style={{ flex: `0 1 ${place.left}px` }} />
      <div className="pdf-selection-bar" role="toolbar" aria-label={t('mark')} onMouseDown={event => event.preventDefault()}>
        {drawing ? (
          <DrawingTools desk={desk} drawing={drawing} />
        ) : mark ? (
          <MarkTools desk={desk} mark={mark} />
        ) : editing ? (
          <EditingTools desk={desk} editing={editing} />
        ) : (
          <>
            <CommandIcon command={commands.highlight} />
            <PopoverButton label={t('colour')} button={<IconButton size="small" icon={<ChevronDown />} label={t('colour')} />}>
              {close => (
                <HighlightColors
                  desk={desk}
                  onPick={() => {
                    // The popover closes first, then the highlight runs with the colour that was
                    // just picked.
                    close()
                    commands.highlight.run()
                  }}
                />
              )}
            </PopoverButton>
            <CommandIcon command={commands.underline} />
            <CommandIcon command={commands.strike} />
            <CommandWord command={commands.note} />
            <Button look="quiet" size="small" onClick={() => commands['edit-page'].run()}>
              {commands['edit-page'].icon}
              {t('editWords')}
            </Button>
          </>
        )}
      </div>
    </div>
  )
}

/** Looks first, delete last. */
function DrawingTools({ desk: { marking, pdf, view }, drawing }: { desk: PdfDesk; drawing: Drawing }) {
  const t = useStrings(PDF_STRINGS)
  // Tools follow the drawing's own fields: whatever has a colour or a width gets those choices,
  // whatever its kind.
  const { id } = drawing
  return (
    <>
      {'color' in drawing && <PenColors color={drawing.color} onPick={color => marking.changeDrawing(id, { color })} />}
      {'widthPt' in drawing && <LineWidths widthPt={drawing.widthPt} onPick={widthPt => marking.changeDrawing(id, { widthPt })} />}
      {drawing.kind === 'text' && (
        <TextSizes
          sizePt={drawing.sizePt}
          onPick={sizePt => {
            // The size is also kept in the view, for text written later.
            view.change({ textSizePt: sizePt })
            // Another size changes the room the text takes, so laidText works out the changed
            // fields from the drawing and its page instead of the size being set alone.
            marking.changeDrawing(id, laidText(drawing, { sizePt }, pdf.pages[drawing.page]!))
          }}
        />
      )}
      {drawing.kind === 'picture' && (
        <Opacities opacity={drawing.opacity} onPick={opacity => marking.changeDrawing(id, { opacity }, 'opacity')} />
      )}
      <IconButton
        size="small"
        icon={<Trash2 />}
        label={t('delete')}
        shortcut="Delete"
        onClick={() => {
          // Clearing the selection as well keeps the view from holding the id of a drawing that is
          // no longer there.
          marking.remove(id)
          view.change({ selected: undefined })
        }}
      />
    </>
  )
}
