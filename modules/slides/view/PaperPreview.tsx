// The sheets as they will come out of the printer. Each is drawn when it comes near.

import { useEffect, useRef } from 'react'
import { shownSlide, type PrintOptions } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { useStore, whenNear } from '../../editor'
import { drawPictures } from '../shown/PaintedSlide'
import { SLIDE_WIDTH_PX } from '../deck/places'
import { PAPER_STYLE, inSheets, paperOf, sheetMarkup, slideSvg } from '../../../main/slides/painting'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import './paper-preview.css'

/**
 * The longer side of each sheet on the screen, whether it lies or stands.
 */
const WIDTH_PX = 280
const PX_PER_INCH = 96

export function PaperPreview({ desk, options }: { desk: SlidesDesk; options: PrintOptions }) {
  const t = useStrings(SLIDES_STRINGS)
  const { slides, size } = useStore(desk.editor.store, ({ deck }) => deck)
  // Hidden slides go out before the sheets are made, so they leave no gaps on handouts and do not
  // count in the page numbers.
  const printed = slides.filter(({ isHidden }) => !isHidden).map(({ id }) => id)
  // Each entry holds the ids for one sheet. The options are part of its key below, so a changed
  // option mounts new sheets, which are drawn afresh.
  const sheets = inSheets(printed, options)
  return (
    <div className="paper-preview" tabIndex={0} role="region" aria-label={t('paperPreview')}>
      {sheets.map((slideIds, index) => {
        const label = t('pageOf', { page: index + 1, pages: sheets.length })
        return (
          <figure key={`${JSON.stringify(options)} ${slideIds[0]!}`}>
            <Sheet desk={desk} slideIds={slideIds} ratio={size.cx / size.cy} options={options} label={label} />
            {sheets.length > 1 && <figcaption aria-hidden>{label}</figcaption>}
          </figure>
        )
      })}
    </div>
  )
}

/**
 * The ratio is width by height of a slide, not of the paper. The paper follows from it together
 * with the options.
 */
interface SheetProps {
  desk: SlidesDesk
  slideIds: readonly string[]
  ratio: number
  options: PrintOptions
  label: string
}

/** The sheet stays what it was first asked to be. */
function Sheet({ desk: { api }, slideIds, ratio, options, label }: SheetProps) {
  const place = useRef<HTMLDivElement>(null)
  const { width, height } = paperOf(ratio, options)
  // The paper is measured in inches and laid out at full size, then scaled as a whole. A longer
  // side of 10 inches is 960 pixels, so the zoom is 280 / 960, about 0.29.
  const zoom = WIDTH_PX / (Math.max(width, height) * PX_PER_INCH)
  // Runs once for each mounted sheet, with the properties of that first render. Changed options
  // reach it only through the new key that the preview gives.
  useEffect(() => {
    const host = place.current!
    const draw = async (): Promise<void> => {
      // Slides are read only now, when the sheet is near, so a long deck is not read at once.
      const shown = (await api.readSlides([...slideIds], SLIDE_WIDTH_PX)).map(slide => shownSlide(slide))
      // Notes are asked for only where they are printed. They are matched to the slides by
      // position, so they are read by the ids of the slides that came back.
      const notes = options.layout === 'notes' ? await api.readNotes(shown.map(({ id }) => id)) : []
      const drawn = shown.map(({ id, slide }, at) => ({ svg: slideSvg(slide, `paper-${id}-`), notes: notes[at] ?? '' }))
      // Apart from the page, whose styles are not those of the paper.
      const root = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
      // A constructed sheet is attached to the root and not part of its markup, so setting
      // innerHTML afterwards does not remove it.
      const style = new CSSStyleSheet()
      style.replaceSync(PAPER_STYLE)
      root.adoptedStyleSheets = [style]
      root.innerHTML = sheetMarkup(drawn, ratio, options)
      // After the markup, because the places for the pictures exist only from then on.
      drawPictures(root, root)
    }
    // What whenNear returns becomes the cleanup of the effect.
    return whenNear(host, () => void draw())
    // oxlint-disable-next-line exhaustive-deps
  }, [])
  return <div ref={place} role="img" aria-label={label} style={{ width: `${width}in`, minHeight: `${height}in`, zoom }} />
}
