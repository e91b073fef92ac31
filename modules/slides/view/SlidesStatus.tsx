// The line below the slide: where one is, whether the work is saved, notes and zoom.

import { useStrings } from '../../../page/strings'
import { CommandIcon, SaveState, StatusRoom, ZoomControl, useStore } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from '../commands/commands'
import type { SlidesDesk } from '../desk/desk'

/**
 * Place and refusal come from the editor and the zoom from the canvas, so each part follows its
 * own store.
 */
export function SlidesStatus({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  // The number counts from 1. The slide at index 2 gives 3, and a slide that is not found gives -1
  // + 1 = 0, which hides the place. The refusal is undefined when nothing was refused. One that
  // carries no reason is still shown, in general words.
  const { number, total, refusal } = useStore(desk.editor.store, ({ deck: { slides }, slideId, refusal: reason }) => ({
    number: slides.findIndex(({ id }) => id === slideId) + 1,
    total: slides.length,
    refusal: reason,
  }))
  const zoom = useStore(desk.canvas, ({ shownZoom }) => shownZoom)
  return (
    <>
      {number > 0 && <span>{t('slideOf', { number, total })}</span>}
      <SaveState work={desk.work} />
      <CommandIcon command={commands['save-by-itself']} />
      {refusal !== undefined && <span role="status">{refusal === '' ? t('refusedHere') : t('refused', { reason: refusal })}</span>}
      <StatusRoom />
      <CommandIcon command={commands.notes} />
      <ZoomControl
        zoom={zoom}
        smaller={commands['zoom-out']}
        larger={commands['zoom-in']}
        fits={[commands['zoom-fit'], commands['zoom-100']]}
      />
    </>
  )
}
