// What moves on the slide, in the order in which it does. Rows are dragged; that of the selected element is open.

import { ListVideo, Play, Plus, Spline, Trash2 } from 'lucide-react'
import { useRef, useState, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react'
import type { SlideAnimation } from '../../../main/slides/host/channels'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, Field, IconButton, NumberField, PanelRow, dragThumbnails } from '../../../page/ui'
import { SidePanel, useStore } from '../../shared'
import { findNode, hasText, nameOf, ownNodes, paragraphsOf, plainText } from '../deck/nodes'
import { useSlideDetails } from '../deck/use-details'
import { motionPathOf } from '../ink/strokes'
import { clickOf } from '../show/steps'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { kindOf } from '../view/labels'
import './animation-panel.css'

const EFFECTS: Record<SlideAnimation['effect'], SlidesKey> = {
  appear: 'effectAppear',
  fade: 'effectFade',
  flyIn: 'effectFlyIn',
  wipe: 'effectWipe',
  wipeDown: 'effectWipeDown',
  splitIn: 'effectSplitIn',
  bounce: 'effectBounce',
  flipIn: 'effectFlipIn',
  zoom: 'effectZoom',
  pulse: 'effectPulse',
  spin: 'effectSpin',
  grow: 'effectGrow',
  teeter: 'effectTeeter',
  disappear: 'effectDisappear',
  fadeOut: 'effectFadeOut',
  flyOut: 'effectFlyOut',
  wipeOut: 'effectWipeOut',
  shrink: 'effectShrink',
  zoomOut: 'effectZoomOut',
  motionPath: 'effectMotionPath',
}
const TRIGGERS: Record<SlideAnimation['trigger'], SlidesKey> = {
  onClick: 'onClick',
  withPrev: 'withPrevious',
  afterPrev: 'afterPrevious',
}
const NEW = { effect: 'fade', trigger: 'onClick', durationMs: 500, delayMs: 0 } as const

export function AnimationPanel({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor, canvas } = desk
  const animations = useSlideDetails(editor)?.animations ?? []
  const selected = useStore(editor.store, snapshot => snapshot.selected)
  const list = useRef<HTMLOListElement>(null)
  const [dropLine, setDropLine] = useState<CSSProperties>()
  const [picked, setPicked] = useState<number>()
  const { shown } = editor
  if (!shown) return null
  const nodes = ownNodes(shown.slide)
  const nodeOf = ({ sourceId }: SlideAnimation) => nodes.find(candidate => candidate.sourceId === sourceId)
  const nameFor = (animation: Pick<SlideAnimation, 'sourceId' | 'paragraph'>): string => {
    const node = nodes.find(candidate => candidate.sourceId === animation.sourceId)
    if (!node) return t('shape')
    const text = hasText(node)
      ? animation.paragraph === undefined
        ? plainText(node)
        : (paragraphsOf(node)[animation.paragraph] ?? '')
      : ''
    return (text.length > 28 ? `${text.slice(0, 27).trimEnd()}…` : text) || t(kindOf(node))
  }
  /** Whoever clicks fast is ahead of what this panel shows. */
  const set = (make: (now: readonly SlideAnimation[], slide: RenderSlide) => readonly SlideAnimation[]): void =>
    void editor.editShown(async ({ id, slide }) => {
      const now = (await editor.api.readSlideDetails(id))?.animations ?? []
      return [{ op: 'setAnimations', target: { slide: id }, items: make(now, slide) }]
    })
  const change = (at: number, part: Partial<SlideAnimation>): void => set(now => now.with(at, { ...now[at]!, ...part }))
  const chosen = nodes.find(node => nameOf(node) === selected[0])
  const isChosen = (animation: SlideAnimation): boolean => chosen !== undefined && chosen.sourceId === animation.sourceId
  const open = picked !== undefined && animations[picked] && isChosen(animations[picked]) ? picked : animations.findIndex(isChosen)
  const pick = (at: number): void => {
    const node = nodeOf(animations[at]!)
    setPicked(at)
    if (node) editor.select([nameOf(node)])
  }
  /** `place` counts the rows before it, itself included. */
  const move = (at: number, place: number): void => {
    const to = place > at ? place - 1 : place
    if (to === at || to < 0 || to >= animations.length) return
    setPicked(to)
    set(now => now.toSpliced(at, 1).toSpliced(to, 0, now[at]!))
  }
  const drawPath = (at: number): void =>
    canvas.change({
      tool: {
        kind: 'freehand',
        use(points) {
          canvas.change({ tool: undefined })
          change(at, { motionPath: motionPathOf(points, shown.slide) })
        },
      },
    })
  return (
    <SidePanel
      label={t('animation')}
      head={
        <>
          <ListVideo aria-hidden />
          <span>{t('animation')}</span>
        </>
      }
      buttons={
        <IconButton
          size="small"
          icon={<Play />}
          label={t('preview')}
          disabled={animations.length === 0}
          onClick={() => canvas.change({ isPreviewing: true })}
        />
      }
      onClose={onClose}
    >
      {animations.length === 0 && !chosen && <p className="slide-animations">{t('noAnimations')}</p>}
      {animations.length > 0 && (
        <ol ref={list} className="slide-animations">
          {animations.map((animation, at) => (
            <li key={at} data-movable data-selected={at === open ? '' : undefined}>
              <button
                type="button"
                aria-expanded={at === open}
                aria-description={t('moveWithKeys')}
                onPointerDown={(event: PointerEvent) =>
                  dragThumbnails(event, { list: list.current!, isGrid: false, showLine: setDropLine, drop: place => move(at, place) })
                }
                onClick={() => pick(at)}
                onKeyDown={(event: KeyboardEvent) => {
                  if (!event.altKey || !/^Arrow(?:Up|Down)$/.test(event.key)) return
                  event.preventDefault()
                  move(at, event.key === 'ArrowUp' ? at - 1 : at + 2)
                }}
              >
                <b>{animation.trigger === 'onClick' ? clickOf(animations, at) : ''}</b>
                <span>{nameFor(animation)}</span>
                <small>{t(EFFECTS[animation.effect])}</small>
              </button>
              {at === open && (
                <>
                  <PanelRow>
                    <Choice label={t('effect')} value={animation.effect} options={EFFECTS} onPick={effect => change(at, { effect })} />
                    <Choice label={t('startOf')} value={animation.trigger} options={TRIGGERS} onPick={trigger => change(at, { trigger })} />
                  </PanelRow>
                  <PanelRow>
                    <Seconds label={t('takes')} value={animation.durationMs} onApply={durationMs => change(at, { durationMs })} />
                    <Seconds label={t('waits')} value={animation.delayMs} onApply={delayMs => change(at, { delayMs })} />
                  </PanelRow>
                  <div className="slide-animation-actions">
                    {animation.effect === 'motionPath' && (
                      <Button size="small" onClick={() => drawPath(at)}>
                        <Spline aria-hidden />
                        {t('drawPath')}
                      </Button>
                    )}
                    {animation.paragraph === undefined && chosen && hasText(chosen) && paragraphsOf(chosen).filter(Boolean).length > 1 && (
                      <Button
                        size="small"
                        onClick={() => {
                          const written = paragraphsOf(chosen).flatMap((text, paragraph) => (text === '' ? [] : paragraph))
                          set(now => now.toSpliced(at, 1, ...written.map(paragraph => ({ ...now[at]!, paragraph }))))
                        }}
                      >
                        {t('eachParagraph')}
                      </Button>
                    )}
                    <IconButton size="small" icon={<Trash2 />} label={t('deleteWord')} onClick={() => set(now => now.toSpliced(at, 1))} />
                  </div>
                </>
              )}
            </li>
          ))}
          {dropLine && <span className="ui-drop-line" style={dropLine} />}
        </ol>
      )}
      {chosen && (
        <div className="slide-animations">
          <Button
            size="small"
            onClick={() =>
              set((now, slide) => {
                const node = findNode(slide, editor.nameNow(nameOf(chosen)))?.node ?? chosen
                return [...now, { sourceId: node.sourceId, ...NEW }]
              })
            }
          >
            <Plus aria-hidden />
            {t('animate', { name: nameFor(chosen) })}
          </Button>
        </div>
      )}
    </SidePanel>
  )
}

interface ChoiceProps<Value extends string> {
  label: string
  value: Value
  options: Record<Value, SlidesKey>
  onPick: (value: Value) => void
}

function Choice<Value extends string>({ label, value, options, onPick }: ChoiceProps<Value>) {
  const t = useStrings(SLIDES_STRINGS)
  const entries = Object.entries(options) as [Value, SlidesKey][]
  return (
    <Field label={label}>
      <Dropdown
        ariaLabel={label}
        value={value}
        options={entries.map(([own, key]) => ({ value: own, label: t(key) }))}
        onPick={picked => onPick(picked as Value)}
      />
    </Field>
  )
}

/** A length of time in milliseconds. */
function Seconds({ label, value, onApply }: { label: string; value: number; onApply: (value: number) => void }) {
  return (
    <Field label={label}>
      <NumberField value={value / 1000} unit="s" least={0} most={600} step={0.1} onApply={seconds => onApply(seconds * 1000)} />
    </Field>
  )
}
