// Films and sounds are played where they stand on the slide.

import { Play } from 'lucide-react'
import { useState } from 'react'
import type { PictureNode } from '../../../main/slides/render/channels'
import type { ShownSlide } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import { ownNodes } from '../deck/nodes'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'

/**
 * Only one of these is kept, so starting another recording puts the button back in place of the
 * player before it.
 */
interface Playing {
  nodeId: string
  address: string
}

/** On a slide of 1280 pixels: the button would hide it, so it stands below. */
const SMALL_PX = 90

/** So that it ends with a press elsewhere. */
function takeKeys(player: HTMLMediaElement | null): void {
  // React calls this with null when the player goes, hence the question mark. It stands outside
  // the component so that it stays the same function; otherwise React would call it again at each
  // render and take the focus back.
  player?.focus()
}

export function Recordings({ desk: { api }, shown: { id, slide } }: { desk: SlidesDesk; shown: ShownSlide }) {
  const t = useStrings(SLIDES_STRINGS)
  const [playing, setPlaying] = useState<Playing>()
  // The test for the type also tells TypeScript that `media` and `sourceId` can be read below.
  const recordings = ownNodes(slide).filter((node): node is PictureNode => node.type === 'picture' && node.media !== undefined)
  const play = async ({ id: nodeId, sourceId }: PictureNode): Promise<void> => {
    const address = await api.mediaAddress(id, sourceId)
    // Without an address nothing plays, and the button stays.
    setPlaying(address === null ? undefined : { nodeId, address })
  }
  // Called when the recording ends, and when the focus leaves its frame. A move of the focus to
  // something within the same frame does not stop it.
  const stop = (): void => setPlaying(undefined)
  // Shares of the slide instead of pixels, so the frames fit at whatever size the slide is shown:
  // an x of 320 on a width of 1280 is 25%.
  const share = (length: number, whole: number): string => `${(length / whole) * 100}%`
  return recordings.map(node => {
    const { x, y, w, h } = node.box
    const isPlaying = playing?.nodeId === node.id
    const player = { src: playing?.address, controls: true, autoPlay: true, onEnded: stop, ref: takeKeys }
    return (
      <div
        key={node.id}
        className="slide-recording"
        data-small={Math.min(w, h) < SMALL_PX ? '' : undefined}
        style={{
          left: share(x, slide.widthPx),
          top: share(y, slide.heightPx),
          width: share(w, slide.widthPx),
          height: share(h, slide.heightPx),
        }}
        onBlur={event => !event.currentTarget.contains(event.relatedTarget) && stop()}
      >
        {isPlaying ? (
          <span onPointerDown={event => event.stopPropagation()}>
            {node.media === 'audio' ? <audio {...player} /> : <video {...player} />}
          </span>
        ) : (
          <button type="button" aria-label={t('play')} onPointerDown={event => event.stopPropagation()} onClick={() => void play(node)}>
            <Play aria-hidden />
          </button>
        )}
      </div>
    )
  })
}
