// Films and sounds are played where they stand on the slide.

import { Pause, Play } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { SlidesApi } from '../../../bridge'
import type { PictureNode } from '../../../main/slides/render/channels'
import type { ShownSlide } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { ownNodes } from '../deck/nodes'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

/** On a slide of 1280 pixels: the button would hide it, so it stands below. */
const SMALL_PX = 90

interface RecordingsProps {
  api: SlidesApi
  shown: ShownSlide
  /** The element whose recording runs. */
  playing: string | undefined
  onPlay: (sourceId: string | undefined) => void
  /** Those that have not come yet. */
  isHidden?: (sourceId: string) => boolean
  /** The player gets the keys, and ends when they go elsewhere. */
  takesKeys?: boolean
  /** The recording is heard and seen in another window. */
  isElsewhere?: boolean
}

/** On the canvas. */
export function EditedRecordings({ desk: { api }, shown }: { desk: SlidesDesk; shown: ShownSlide }) {
  const [playing, setPlaying] = useState<string>()
  return <Recordings api={api} shown={shown} playing={playing} onPlay={setPlaying} takesKeys />
}

export function Recordings({ api, shown, playing, onPlay, isHidden, takesKeys = false, isElsewhere = false }: RecordingsProps) {
  const t = useStrings(SLIDES_STRINGS)
  const { slide } = shown
  const recordings = ownNodes(slide).filter((node): node is PictureNode => node.type === 'picture' && node.media !== undefined)
  const share = (length: number, whole: number): string => `${(length / whole) * 100}%`
  return recordings
    .filter(({ sourceId }) => !isHidden?.(sourceId))
    .map(node => {
      const { x, y, w, h } = node.box
      const isPlaying = playing === node.sourceId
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
          // In a show a click elsewhere leads on.
          onClick={event => event.stopPropagation()}
          onBlur={event => takesKeys && !event.currentTarget.contains(event.relatedTarget) && onPlay(undefined)}
        >
          {isPlaying && !isElsewhere ? (
            <Player api={api} slideId={shown.id} node={node} takesKeys={takesKeys} onEnded={() => onPlay(undefined)} />
          ) : (
            <button
              type="button"
              aria-label={t(isPlaying ? 'stop' : 'play')}
              onPointerDown={event => event.stopPropagation()}
              onClick={() => onPlay(isPlaying ? undefined : node.sourceId)}
            >
              {isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
            </button>
          )}
        </div>
      )
    })
}

interface PlayerProps {
  api: SlidesApi
  slideId: string
  node: PictureNode
  takesKeys: boolean
  onEnded: () => void
}

function Player({ api, slideId, node: { sourceId, media }, takesKeys, onEnded }: PlayerProps) {
  const [address, setAddress] = useState<string | null>()
  useEffect(() => void api.mediaAddress(slideId, sourceId).then(setAddress), [api, slideId, sourceId])
  if (address == null) return null
  const player = {
    src: address,
    controls: true,
    autoPlay: true,
    onEnded,
    ref: (element: HTMLMediaElement | null) => {
      if (takesKeys) element?.focus()
    },
  }
  return <span onPointerDown={event => event.stopPropagation()}>{media === 'audio' ? <audio {...player} /> : <video {...player} />}</span>
}
