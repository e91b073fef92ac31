// How an element moves, when, and for how long.

import { Spline, Trash2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { SlideAnimation } from '../../../main/hosts/slides/channels'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, Field, IconButton, NumberField, PanelRow } from '../../../page/ui'
import { hasText, ownNodes, paragraphsOf } from '../deck/nodes'
import { motionPathOf } from '../ink/strokes'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { FreehandTool, SlidesDesk } from '../desk/desk'

/**
 * The record makes the compiler ask for a label for each effect. `Choice` lists the entries in
 * this order, and the rows of the panel take their labels from here too.
 */
export const EFFECTS: Record<SlideAnimation['effect'], SlidesKey> = {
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

interface AnimationFieldsProps {
  desk: SlidesDesk
  slide: RenderSlide
  animation: SlideAnimation
  /** `make` gets the animation as it is when its turn comes, and answers what takes its place. */
  onChange: (make: (now: SlideAnimation) => readonly SlideAnimation[]) => void
}

/**
 * Keeps no copy of the animation: each control hands `onChange` a function, whose answer may hold
 * none (delete), one (a changed field) or several (one for each paragraph).
 */
export function AnimationFields({ desk: { canvas }, slide, animation, onChange }: AnimationFieldsProps) {
  const t = useStrings(SLIDES_STRINGS)
  const { effect, trigger, durationMs, delayMs, paragraph, sourceId } = animation
  const pathTool = useRef<FreehandTool>(undefined)
  const node = ownNodes(slide).find(candidate => candidate.sourceId === sourceId)
  // Only an animation of the whole element can be split; one that already has a paragraph, or
  // whose element is not found, gets no texts and so no button for it.
  const texts = paragraph === undefined && node && hasText(node) ? paragraphsOf(node) : []
  // Empty paragraphs drop out, but the others keep their own numbers: 'One', '', 'Two' gives 0 and
  // 2.
  const written = texts.flatMap((text, index) => (text === '' ? [] : index))
  // Merges into `now`, not into the `animation` that was drawn, so that a second quick change does
  // not undo the first.
  const change = (part: Partial<SlideAnimation>): void => onChange(now => [{ ...now, ...part }])
  const drawPath = (): void => {
    const tool: FreehandTool = {
      kind: 'freehand',
      // The tool is put away first, so one path is drawn for each press of the button. On a slide
      // of 1000 by 500 pixels, a line from (100, 100) to (300, 200) becomes "M 0 0 L 0.2 0.2".
      use(points) {
        canvas.change({ tool: undefined })
        change({ motionPath: motionPathOf(points, slide) })
      },
    }
    // Kept so that the cleanup below can tell this very tool from others.
    pathTool.current = tool
    canvas.change({ tool })
  }
  // Whoever goes on to another slide or element draws no path for this one.
  useEffect(
    () => () => {
      // Compared by identity: a tool that was picked in the meantime stays in hand.
      if (pathTool.current && canvas.snapshot.tool === pathTool.current) canvas.change({ tool: undefined })
    },
    [canvas],
  )
  return (
    <>
      <PanelRow>
        <Choice label={t('effect')} value={effect} options={EFFECTS} onPick={picked => change({ effect: picked })} />
        <Choice label={t('startOf')} value={trigger} options={TRIGGERS} onPick={picked => change({ trigger: picked })} />
      </PanelRow>
      <PanelRow>
        <Seconds label={t('takes')} value={durationMs} onApply={value => change({ durationMs: value })} />
        <Seconds label={t('waits')} value={delayMs} onApply={value => change({ delayMs: value })} />
      </PanelRow>
      <div className="slide-animation-actions">
        {effect === 'motionPath' && (
          <Button size="small" onClick={drawPath}>
            <Spline aria-hidden />
            {t('drawPath')}
          </Button>
        )}
        {written.length > 1 && (
          <Button size="small" onClick={() => onChange(now => written.map(index => ({ ...now, paragraph: index })))}>
            {t('eachParagraph')}
          </Button>
        )}
        <IconButton size="small" icon={<Trash2 />} label={t('delete')} onClick={() => onChange(() => [])} />
      </div>
    </>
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
  // `Object.entries` widens the keys to strings; the cast is sound as long as `options` holds no
  // keys beyond `Value`.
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
  // Shown in seconds and kept in milliseconds: 500 appears as 0.5, and 2 is applied as 2000. The
  // limits are in seconds as well, so the longest time is 600000 ms.
  return (
    <Field label={label}>
      <NumberField value={value / 1000} unit="s" least={0} most={600} step={0.1} onApply={seconds => onApply(seconds * 1000)} />
    </Field>
  )
}
