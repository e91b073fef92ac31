// What moves on the slide, in the order in which it does.

import { ArrowDown, ArrowUp, ListVideo, Plus, Trash2 } from 'lucide-react'
import type { SlideAnimation } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, Field, IconButton, NumberField, PanelRow } from '../../../page/ui'
import { SidePanel, useStore } from '../../shared'
import { hasText, nameOf, ownNodes, plainText } from '../deck/nodes'
import { useSlideDetails } from '../deck/use-details'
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

export function AnimationPanel({ desk: { editor }, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const animations = useSlideDetails(editor)?.animations ?? []
  const selected = useStore(editor.store, snapshot => snapshot.selected)
  const { shown } = editor
  if (!shown) return null
  const nodes = ownNodes(shown.slide)
  const nameFor = (sourceId: string): string => {
    const node = nodes.find(candidate => candidate.sourceId === sourceId)
    return node ? (hasText(node) && plainText(node).slice(0, 40)) || t(kindOf(node)) : t('shape')
  }
  const set = (items: readonly SlideAnimation[]): void => void editor.edit([{ op: 'setAnimations', target: { slide: shown.id }, items }])
  const change = (at: number, part: Partial<SlideAnimation>): void => set(animations.with(at, { ...animations[at]!, ...part }))
  const swap = (at: number, other: number): void => set(animations.with(at, animations[other]!).with(other, animations[at]!))
  const chosen = nodes.find(node => nameOf(node) === selected[0])
  return (
    <SidePanel
      label={t('animation')}
      head={
        <>
          <ListVideo aria-hidden />
          <span>{t('animation')}</span>
        </>
      }
      onClose={onClose}
    >
      <ol className="slide-animations">
        {animations.length === 0 && !chosen && <p>{t('noAnimations')}</p>}
        {animations.map((animation, at) => {
          const { sourceId, effect, trigger, durationMs, delayMs } = animation
          const clicks = animations.slice(0, at + 1).filter(one => one.trigger === 'onClick').length
          return (
            <li key={at} data-selected={chosen?.sourceId === sourceId ? '' : undefined}>
              <header>
                <b>{trigger === 'onClick' ? clicks : ''}</b>
                <span>{nameFor(sourceId)}</span>
                <IconButton size="small" icon={<ArrowUp />} label={t('moveUp')} disabled={at === 0} onClick={() => swap(at, at - 1)} />
                <IconButton
                  size="small"
                  icon={<ArrowDown />}
                  label={t('moveDown')}
                  disabled={at === animations.length - 1}
                  onClick={() => swap(at, at + 1)}
                />
                <IconButton size="small" icon={<Trash2 />} label={t('deleteWord')} onClick={() => set(animations.toSpliced(at, 1))} />
              </header>
              <PanelRow>
                <Choice label={t('effect')} value={effect} options={EFFECTS} onPick={picked => change(at, { effect: picked })} />
                <Choice label={t('startOf')} value={trigger} options={TRIGGERS} onPick={picked => change(at, { trigger: picked })} />
              </PanelRow>
              <PanelRow>
                <Field label={t('takes')}>
                  <NumberField
                    value={durationMs / 1000}
                    unit="s"
                    least={0}
                    most={600}
                    step={0.1}
                    onApply={value => change(at, { durationMs: value * 1000 })}
                  />
                </Field>
                <Field label={t('waits')}>
                  <NumberField
                    value={delayMs / 1000}
                    unit="s"
                    least={0}
                    most={600}
                    step={0.1}
                    onApply={value => change(at, { delayMs: value * 1000 })}
                  />
                </Field>
              </PanelRow>
            </li>
          )
        })}
      </ol>
      {chosen && (
        <div className="slide-animations">
          <Button size="small" onClick={() => set([...animations, { sourceId: chosen.sourceId, ...NEW }])}>
            <Plus aria-hidden />
            {t('animate', { name: nameFor(chosen.sourceId) })}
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
