// The slide that is worked on. A field without a look of its own always has the keys, so input methods and copying work.

import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState, type FormEvent, type KeyboardEvent } from 'react'
import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { useStrings } from '../../../page/strings'
import { Menu } from '../../../page/ui'
import { hearZoomWheel, useStore } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import { composing, typing } from '../text/text-keys'
import { ZOOM_BOUNDS, type SlidesDesk } from '../desk/desk'
import type { SlidesCommands } from '../commands/commands'
import { ElementMenu } from '../commands/ElementMenu'
import { selectionLabel } from '../desk/labels'
import { AnimationMarks } from '../canvas/AnimationMarks'
import { CropOverlay } from '../canvas/CropOverlay'
import { applyCrop } from '../canvas/cropping'
import { listenToClipboard } from '../canvas/clipboard'
import { FieldText } from '../canvas/field-text'
import { holdInput } from '../canvas/held-input'
import { pressKey, writeInSelected } from '../canvas/keys'
import { forgetClicks } from '../canvas/pointer'
import { insertDropped } from '../editing/media'
import { PaintedSlide } from '../shown/PaintedSlide'
import { pressCanvas, selectForMenu } from '../canvas/press'
import { EditedRecordings } from '../shown/Recordings'
import { SelectionOverlay } from '../canvas/SelectionOverlay'
import { CanvasWords } from '../shown/SlideWords'
import { showCaret, useSteadyZoom } from '../canvas/in-sight'
import { TextOverlay } from '../canvas/TextOverlay'
import './slide-canvas.css'

/**
 * Free space on each side of the slide. It is counted twice per direction, both when the slide is
 * fitted and when the room around it is sized, and the two must agree or a fitted slide would get
 * scroll bars.
 */
const MARGIN_PX = 32

/**
 * Ties one hidden field to the slide. Presses on the canvas give it the focus, its keys go to
 * pressKey, and its letters go through fieldText to the text. The overlays draw above the slide
 * from the state of the desk, and the scale computed here sizes the sheet they lie on.
 */
export function SlideCanvas({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor, canvas } = desk
  const scroller = useRef<HTMLDivElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  // One for each desk, shared by the effects that fill the field and by the input handlers, which
  // need it to tell new letters from what was put there.
  const fieldText = useMemo(() => new FieldText(desk.text), [desk])
  const shown = useStore(editor.store, ({ drawings, slideId }) => drawings.get(slideId ?? ''))
  const written = useStore(desk.text.store, ({ text }) => text && { cell: text.cell })
  const label = useStore(editor.store, () => selectionLabel(editor, t, written))
  // A new label brings a new id, and with it a new element through the key, so the field points to
  // something that was not there before.
  const heard = useMemo(() => ({ label, id: `heard-${crypto.randomUUID()}` }), [label])
  const { zoom, tool } = useStore(canvas, snapshot => ({ zoom: snapshot.zoom, tool: snapshot.tool }))
  const isAnimating = useStore(desk.view, ({ panel }) => panel === 'animation')
  const { cx, cy } = useStore(editor.store, ({ deck }) => deck.size)
  // Zero until the observer has measured; the lower bound of the fitting scale covers that time.
  const [room, setRoom] = useState({ width: 0, height: 0 })
  const [menu, setMenu] = useState<{ anchor: Element; at: { x: number; y: number } }>()
  // Goes up whenever the slide has been painted, and so tells the text overlay to look at the
  // painted slide again.
  const [paints, setPaints] = useState(0)
  // Input methods open their lists where the field is.
  const moveField = useCallback((x: number, y: number) => {
    // The field must be mounted, which holds as the overlay that calls this lies on the same
    // sheet. The caret is looked up in the sheet and may be missing, and then nothing scrolls.
    field.current!.style.translate = `${x}px ${y}px`
    const caret = sheet.current!.querySelector('.slide-caret')
    if (caret) showCaret(scroller.current!, caret)
  }, [])
  const onPainted = useCallback(() => setPaints(count => count + 1), [])

  // A layout effect, so that watching starts before the browser paints. It follows changes of the
  // window and of the panels beside the canvas alike.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setRoom({ width: entry!.contentRect.width, height: entry!.contentRect.height }))
    observer.observe(scroller.current!)
    return () => observer.disconnect()
  }, [])
  useEffect(() => listenToClipboard(desk, field.current!), [desk])
  useEffect(() => fieldText.showIn(field.current!), [fieldText])
  // Bound to the field itself, like the two effects above. The field is rendered even without a
  // slide, so its ref is set by the time they run.
  useEffect(() => holdInput(desk, field.current!, fieldText), [desk, fieldText])
  useEffect(() => {
    const onPress = ({ target }: Event): void => {
      // Presses in the canvas have their own way through pressCanvas, which must still find the
      // crop as it is.
      if (scroller.current?.contains(target as Node)) return
      forgetClicks()
      // A button may give the picture another size or file, to which the frame would not belong.
      void applyCrop(desk)
    }
    // In the capturing phase, so this runs before the handlers of the pressed button and also when
    // one of them stops the event.
    document.addEventListener('pointerdown', onPress, true)
    return () => document.removeEventListener('pointerdown', onPress, true)
  }, [desk])
  // A crop still in progress is applied before the queue settles, so it is not left out of what
  // settles.
  useEffect(() => editor.queue.beforeSettling(() => void applyCrop(desk)), [desk, editor])
  // Another slide, or none, ends the cutting of a picture.
  const slideId = shown?.id
  // The work is in the cleanup, which React runs when the slide changes and when the canvas goes
  // away, not when a slide first appears.
  useEffect(() => () => void applyCrop(desk), [desk, slideId])

  const [width, height] = [cx / EMU_PER_PX, cy / EMU_PER_PX]
  // The smaller of the two scales, so the whole slide fits with its margins. A slide of 960 by 540
  // in a room of 1000 by 600 gives 936 / 960 = 0.975 and 536 / 540 = 0.993, so 0.975. An
  // unmeasured room would give a negative scale, which the bound turns into 0.05.
  const fitting = Math.max(0.05, Math.min((room.width - 2 * MARGIN_PX) / width, (room.height - 2 * MARGIN_PX) / height))
  // Without a chosen zoom the slide keeps fitting as the room changes; the wheel sets one and ends
  // that.
  const scale = zoom ?? fitting
  // Others need the scale that is really shown, also while no zoom is chosen. The wheel starts
  // from it, so its first turn goes on from the fitted size.
  useEffect(() => canvas.change({ shownZoom: scale }), [canvas, scale])

  const { about, onScroll } = useSteadyZoom(editor, scroller, sheet, { scale, room })
  useEffect(() => {
    const zoomTo = (next: number, { clientX: x, clientY: y }: WheelEvent): void => {
      // The point under the pointer is told before the zoom changes, so that it is known when the
      // new scale is rendered.
      about({ x, y })
      canvas.change({ zoom: next })
    }
    return hearZoomWheel(scroller.current!, { zoom: () => canvas.snapshot.shownZoom, zoomTo, range: ZOOM_BOUNDS })
  }, [canvas, about])

  const onInput = (event: FormEvent<HTMLTextAreaElement>): void => {
    const input = event.nativeEvent as InputEvent
    // While an input method composes, the update and end handlers below write instead. Taking the
    // letters here too would write them twice.
    if (input.isComposing) return
    const letters = fieldText.takeWritten(event.currentTarget)
    // An input event that adds no letters changes nothing in the slide.
    if (letters !== '') writeInSelected(desk, typing(letters))
  }
  const onKeyDown = (event: KeyboardEvent): void => {
    // Only a key that was used here is stopped. The others go on into the field and come back as
    // input, which is how plain letters arrive. During composing the keys belong to the input
    // method.
    if (!event.nativeEvent.isComposing && pressKey(desk, event)) event.preventDefault()
  }

  return (
    <>
      <div
        ref={scroller}
        className="slide-canvas"
        data-tool={tool ? '' : undefined}
        onScroll={onScroll}
        onPointerDown={event => {
          // Stops the mouse event that would follow and could move the focus. The field gets it by
          // hand, without scrolling, before the press is handled, so the canvas does not jump
          // under the pointer.
          event.preventDefault()
          field.current!.focus({ preventScroll: true })
          pressCanvas(desk, sheet.current!, event.nativeEvent)
        }}
        onDragOver={event => event.preventDefault()}
        onDrop={event => {
          // Documents are left to those who open them.
          if (insertDropped(desk, [...event.dataTransfer.files])) event.preventDefault()
        }}
        onContextMenu={event => {
          // The menu of the browser stays away even where there is no slide and so no menu of our
          // own.
          event.preventDefault()
          if (!shown) return
          // Selects first, since the menu picks its commands by the selection.
          selectForMenu(desk, sheet.current!, event.nativeEvent)
          setMenu({ anchor: field.current!, at: { x: event.clientX, y: event.clientY } })
        }}
      >
        <div className="slide-canvas-room" style={{ minWidth: width * scale + 2 * MARGIN_PX, minHeight: height * scale + 2 * MARGIN_PX }}>
          <div ref={sheet} className="slide-sheet" style={{ width: width * scale, height: height * scale }}>
            {shown && (
              <>
                <PaintedSlide slide={shown.slide} prefix="canvas-" onPainted={onPainted} />
                <SelectionOverlay desk={desk} shown={shown} />
                <EditedRecordings key={shown.id} desk={desk} shown={shown} />
                <CropOverlay desk={desk} shown={shown} />
                <TextOverlay desk={desk} slide={shown.slide} sheet={sheet} onCaret={moveField} paints={paints} />
                {isAnimating && <AnimationMarks desk={desk} shown={shown} />}
              </>
            )}
            <CanvasWords editor={editor} />
            <textarea
              ref={field}
              className="slide-keys"
              wrap="off"
              aria-label={label}
              // What is written is heard from the field itself.
              aria-controls={written ? undefined : 'heard'}
              aria-activedescendant={written ? undefined : heard.id}
              autoCapitalize="off"
              autoComplete="off"
              spellCheck={false}
              onInput={onInput}
              onKeyDown={onKeyDown}
              onCompositionUpdate={event => writeInSelected(desk, composing(event.data))}
              onCompositionEnd={event => {
                // Takes the composed letters out of the account and drops them, because the event
                // carries the final text. Left there, they would come again with the next input.
                fieldText.takeWritten(event.currentTarget)
                writeInSelected(desk, typing(event.data))
              }}
            />
            {/* Where the keys go is always spoken, a new label of what has had them before only by some. */}
            <div id="heard" className="slide-words" role="group">
              <div key={heard.id} id={heard.id} role="img" aria-label={heard.label} />
            </div>
          </div>
        </div>
      </div>
      {/* Inside of the canvas its presses would count as presses there. */}
      {menu && (
        <Menu {...menu} onClose={() => setMenu(undefined)}>
          <ElementMenu desk={desk} commands={commands} />
        </Menu>
      )}
    </>
  )
}
