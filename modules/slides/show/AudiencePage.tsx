// The window that the audience sees. The presenter's page says what is on.

import { useEffect, useRef, useState } from 'react'
import type { SlidesApi } from '../../../bridge'
import { DeckEditor } from '../deck/deck-editor'
import { useShowFocus } from './show-focus'
import { InkPicture } from './ShowInk'
import { ShownStep } from '../shown/ShownStep'
import type { SlideScript } from '../shown/steps'
import { scriptFrom, type Hand, type ShowState, type Told, type ToldByAudience } from './show'
import './slide-show.css'

const AHEAD = 4

export function AudiencePage({ api }: { api: SlidesApi }) {
  const root = useRef<HTMLDivElement>(null)
  const [editor, setEditor] = useState<DeckEditor>()
  const [state, setState] = useState<ShowState>()
  const [hand, setHand] = useState<Hand>({})
  const [scripts, setScripts] = useState<ReadonlyMap<string, SlideScript>>(new Map())
  useEffect(() => {
    void api.openDeck().then(deck => deck && setEditor(new DeckEditor(api, deck)))
    const hear = (told: unknown): void => {
      const { state: now, hand: moved } = (told ?? {}) as Told
      if (now) setState(now)
      if (moved) setHand(moved)
    }
    void api.readShow().then(hear)
    return api.onShowTold(hear)
  }, [api])
  useShowFocus(root)
  const slideId = state?.slideId
  useEffect(() => {
    if (slideId === undefined) return
    void api.readSlideDetails(slideId).then(details => {
      if (details) setScripts(known => new Map([...known, [slideId, scriptFrom(details)]]))
    })
  }, [api, slideId])
  // The next ones are there when they are wanted.
  useEffect(() => {
    const slides = editor?.snapshot.deck.slides ?? []
    const at = slides.findIndex(({ id }) => id === slideId)
    for (const { id } of slides.slice(at, at + AHEAD)) editor!.slides.want(id)
  }, [editor, slideId])
  const script = slideId === undefined ? undefined : scripts.get(slideId)
  /** Keys and clicks are the presenter's, in whatever window he is. */
  const tell = (key: string): void => api.tellShow({ key } satisfies ToldByAudience, false)
  const play = (id: string | undefined): void => api.tellShow({ played: id ?? null } satisfies ToldByAudience, false)
  return (
    <div
      className="slide-show"
      tabIndex={-1}
      ref={root}
      onKeyDown={event => {
        event.preventDefault()
        tell(event.key)
      }}
      onClick={() => tell(' ')}
    >
      {editor && state && script && slideId !== undefined && !state.isBlack && (
        <ShownStep
          room="100vh"
          editor={editor}
          slideId={slideId}
          step={state.step}
          script={script}
          prefix="audience-"
          recordings={{ playing: state.playing, onPlay: play }}
        >
          <InkPicture editor={editor} slideId={slideId} strokes={state.strokes} hand={hand} />
        </ShownStep>
      )}
    </div>
  )
}
