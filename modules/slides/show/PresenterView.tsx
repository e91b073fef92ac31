// What the presenter sees while the audience has a window of its own: what is on, what the next click brings, notes and time.

import {
  AArrowDown,
  AArrowUp,
  ArrowLeftRight,
  ChevronLeft,
  ChevronRight,
  Eraser,
  MonitorOff,
  MousePointer2,
  Pause,
  Pencil,
  Play,
  RotateCcw,
  WandSparkles,
  X,
} from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef, useState, type ReactElement } from 'react'
import type { SlidesApi } from '../../../bridge'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, ThumbnailList } from '../../../page/ui'
import { useStore } from '../../editor'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { useSlideNames } from '../desk/labels'
import { Thumbnail } from '../shown/Thumbnail'
import { Show, type ShowTool, type ToldByAudience } from './show'
import { useShowFocus } from './show-focus'
import { ShowInk } from './ShowInk'
import { ShownStep } from '../shown/ShownStep'
import { leaveShow, useAdvancing, useEditorBehind } from './SlideShow'
import './presenter-view.css'

const NOTES_PX = { least: 14, usual: 20, most: 44, step: 3 }
const TOOLS: readonly [ShowTool, ReactElement, SlidesKey, string][] = [
  ['pointer', <WandSparkles key="pointer" />, 'pointer', 'L'],
  ['pen', <Pencil key="pen" />, 'pen', 'P'],
  ['eraser', <Eraser key="eraser" />, 'eraser', 'E'],
]

interface PresenterViewProps {
  desk: SlidesDesk
  first: string
  /** There is no screen for an audience. */
  onNoScreen: () => void
}

export function PresenterView({ desk, first, onNoScreen }: PresenterViewProps) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor } = desk
  const root = useRef<HTMLDivElement>(null)
  const show = useMemo(() => new Show(editor, first), [editor, first])
  const state = useStore(show.store, snapshot => snapshot)
  const nameOf = useSlideNames(editor)
  const slides = useStore(editor.store, ({ deck }) => deck.slides)
  const { slideId, isOver, step, playing } = state
  const leave = (): void => {
    void api.closeAudience()
    leaveShow(desk, show)
  }
  const press = (key: string): void => {
    if (!show.press(key)) leave()
  }
  useShowFocus(root)
  const hasAudience = useAudience(api, show, press, onNoScreen)
  // The view lights the presenter's face, whatever the program looks like.
  useEffect(() => {
    const { dataset } = document.documentElement
    const before = dataset.theme
    dataset.theme = 'dark'
    return () => {
      if (before === undefined) delete dataset.theme
      else dataset.theme = before
    }
  }, [])
  useAdvancing(show)
  useEditorBehind(root)

  const script = slideId === undefined ? undefined : show.scriptOf(slideId)
  const hasSteps = script !== undefined && step + 1 < script.steps.length
  const nextId = hasSteps ? slideId : slideId === undefined ? undefined : show.slideAfter(slideId)
  const position = { number: slides.findIndex(({ id }) => id === slideId) + 1, total: slides.length }
  const steps = script && script.steps.length > 1 ? t('stepOf', { number: step + 1, total: script.steps.length }) : undefined
  const stepText = [t('slideOf', position), steps].filter(Boolean).join(', ')
  return (
    <div
      ref={root}
      className="presenter"
      role="dialog"
      aria-label={t('presenterView')}
      tabIndex={-1}
      onKeyDown={event => {
        event.stopPropagation()
        // Buttons take Enter and the space bar themselves, and Tab leads to them.
        if (event.key === 'Tab' || (event.target !== root.current && /^(?:Enter| )$/.test(event.key))) return
        event.preventDefault()
        press(event.key)
      }}
    >
      <header>
        <Clock />
        {/* Only browsers that know it tell that there is one screen. */}
        {(window.screen as { isExtended?: boolean }).isExtended !== false && (
          <Button size="small" onClick={() => void api.swapScreens()}>
            <ArrowLeftRight aria-hidden />
            {t('swapScreens')}
          </Button>
        )}
        <Button size="small" onClick={leave}>
          <X aria-hidden />
          {t('endShow')}
        </Button>
      </header>
      <main>
        {slideId !== undefined && script && (
          <ShownStep
            room="100vh - 290px"
            editor={editor}
            slideId={slideId}
            step={step}
            script={script}
            prefix="now-"
            recordings={{ playing, onPlay: id => show.play(id), isElsewhere: hasAudience }}
            onFollow={link => show.follow(link, t)}
          >
            <ShowInk show={show} slideId={slideId} />
          </ShownStep>
        )}
        {isOver && <p>{t('endOfShow')}</p>}
        <PresenterKeys show={show} step={stepText} onPress={press} />
        <div className="presenter-slides">
          <ThumbnailList
            label={t('slides')}
            items={slides}
            keyOf={({ id }) => id}
            nameOf={({ id }, index) => nameOf(id, index)}
            selected={slideId === undefined ? [] : [slideId]}
            current={slideId}
            onSelect={(_, id) => void show.showSlide(id)}
          >
            {({ id }, { index, isNear }) => (
              <Thumbnail editor={editor} id={id} number={index + 1} isNear={isNear} prefix={`presenter-${id}-`} />
            )}
          </ThumbnailList>
        </div>
      </main>
      <aside>
        <h2>{t('nextClick')}</h2>
        {nextId === undefined ? (
          <p>{t('lastSlide')}</p>
        ) : (
          <ShownStep
            editor={editor}
            slideId={nextId}
            step={hasSteps ? step + 1 : 0}
            script={show.scriptOf(nextId)}
            prefix="next-"
            isStill
          />
        )}
        <Notes api={api} slideId={slideId} />
      </aside>
    </div>
  )
}

/** Shows the audience what the presenter does, and hears the keys that it presses. False while nobody has a window to look at. */
function useAudience(api: SlidesApi, show: Show, press: (key: string) => void, onNoScreen: () => void): boolean {
  const [hasAudience, setAudience] = useState(false)
  const state = useStore(show.store, snapshot => snapshot)
  const hand = useStore(show.hand, snapshot => snapshot)
  const onPressed = useEffectEvent(press)
  const onAlone = useEffectEvent(onNoScreen)
  useEffect(() => {
    void api.openAudience().then(isOpen => (isOpen ? setAudience(true) : onAlone()))
    const ends = [
      api.onShowTold(told => {
        const { key, played } = told as ToldByAudience
        if (key !== undefined) onPressed(key)
        else show.play(played ?? undefined)
      }),
      // The speaker goes on with his notes.
      api.onAudienceClosed(() => setAudience(false)),
    ]
    return () => ends.forEach(stop => stop())
  }, [api, show])
  useEffect(() => {
    if (hasAudience) api.tellShow({ state }, true)
  }, [api, state, hasAudience])
  useEffect(() => {
    if (hasAudience) api.tellShow({ hand }, false)
  }, [api, hand, hasAudience])
  return hasAudience
}

interface PresenterKeysProps {
  show: Show
  /** Where the show is, in words. */
  step: string
  onPress: (key: string) => void
}

function PresenterKeys({ show, step, onPress }: PresenterKeysProps) {
  const t = useStrings(SLIDES_STRINGS)
  const taken = useStore(show.hand, ({ tool }) => tool)
  const isBlack = useStore(show.store, state => state.isBlack)
  return (
    <div className="presenter-keys">
      <IconButton icon={<ChevronLeft />} label={t('previousSlide')} onClick={() => show.back()} />
      <Button look="primary" onClick={() => onPress('ArrowRight')}>
        <ChevronRight aria-hidden />
        {t('nextSlide')}
      </Button>
      <span role="status">{step}</span>
      <IconButton
        icon={<MousePointer2 />}
        label={t('plainMouse')}
        aria-pressed={taken === undefined}
        onClick={() => taken && show.take(taken)}
      />
      {TOOLS.map(([tool, icon, key, shortcut]) => (
        <IconButton
          key={tool}
          icon={icon}
          label={t(key)}
          shortcut={shortcut}
          aria-pressed={taken === tool}
          onClick={() => show.take(tool)}
        />
      ))}
      <IconButton icon={<MonitorOff />} label={t('black')} shortcut="B" aria-pressed={isBlack} onClick={() => show.toggleBlack()} />
    </div>
  )
}

/** After the last slide those of that one stay. */
function Notes({ api, slideId }: { api: SlidesApi; slideId: string | undefined }) {
  const t = useStrings(SLIDES_STRINGS)
  const [notes, setNotes] = useState('')
  const [notesPx, setNotesPx] = useState(NOTES_PX.usual)
  useEffect(() => {
    let isOutdated = false
    if (slideId !== undefined) void api.readNotes([slideId]).then(([read = '']) => isOutdated || setNotes(read))
    return () => {
      isOutdated = true
    }
  }, [api, slideId])
  return (
    <>
      <div className="presenter-notes-head">
        <h2>{t('notes')}</h2>
        <IconButton
          size="small"
          icon={<AArrowDown />}
          label={t('smallerNotes')}
          onClick={() => setNotesPx(Math.max(NOTES_PX.least, notesPx - NOTES_PX.step))}
        />
        <IconButton
          size="small"
          icon={<AArrowUp />}
          label={t('largerNotes')}
          onClick={() => setNotesPx(Math.min(NOTES_PX.most, notesPx + NOTES_PX.step))}
        />
      </div>
      <p className="presenter-notes" style={{ fontSize: notesPx }}>
        {notes}
      </p>
    </>
  )
}

/** How long the show has run, pauses left out, and the time of day. */
function Clock() {
  const t = useStrings(SLIDES_STRINGS)
  const [now, setNow] = useState(() => Date.now())
  const [run, setRun] = useState<{ passedMs: number; since: number | undefined }>({ passedMs: 0, since: now })
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 500)
    return () => clearInterval(timer)
  }, [])
  const passedMs = run.passedMs + (run.since === undefined ? 0 : Math.max(0, now - run.since))
  const seconds = Math.floor(passedMs / 1000)
  const isRunning = run.since !== undefined
  return (
    <>
      <time>
        {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, '0')}
      </time>
      <IconButton
        icon={isRunning ? <Pause /> : <Play />}
        label={t(isRunning ? 'pauseClock' : 'runClock')}
        onClick={() => setRun({ passedMs, since: isRunning ? undefined : Date.now() })}
      />
      <IconButton
        icon={<RotateCcw />}
        label={t('restartClock')}
        onClick={() => setRun({ passedMs: 0, since: isRunning ? Date.now() : undefined })}
      />
      <time className="presenter-now">
        {new Date(now).toLocaleTimeString(document.documentElement.lang, { hour: '2-digit', minute: '2-digit' })}
      </time>
    </>
  )
}
