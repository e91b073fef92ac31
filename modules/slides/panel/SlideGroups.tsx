// What belongs to the slide itself, and to all of them.

import { useEffect, useState } from 'react'
import type { EditOp, LayoutInfo, SlideDetails } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import { AppliedText, Button, Checkbox, ColourField, Dropdown, Field, NumberField, Option, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { layoutName } from '../deck/layout-names'
import { toggleHidden } from '../deck/slide-edits'
import { THEMES } from '../deck/themes'
import { useSlideDetails } from '../deck/use-details'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { slidePalette } from '../view/palette'

const TRANSITIONS: Record<SlideDetails['transition'], SlidesKey> = {
  none: 'none',
  morph: 'transitionMorph',
  fade: 'transitionFade',
  push: 'transitionPush',
  wipe: 'transitionWipe',
  split: 'transitionSplit',
  circle: 'transitionCircle',
  cover: 'transitionCover',
  pull: 'transitionPull',
  dissolve: 'transitionDissolve',
  zoom: 'transitionZoom',
  random: 'transitionRandom',
}

const SIZES: readonly { value: string; key: SlidesKey }[] = [
  { value: '12192000 6858000', key: 'wide' },
  { value: '9144000 6858000', key: 'standard' },
]

export function SlideGroups({ desk: { api, editor } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const [layouts, setLayouts] = useState<readonly LayoutInfo[]>([])
  const details = useSlideDetails(editor)
  const { shown, isHidden } = useStore(editor.store, ({ drawings, slideId, deck }) => ({
    shown: drawings.get(slideId ?? ''),
    isHidden: deck.slides.find(({ id }) => id === slideId)?.isHidden === true,
  }))
  // A layout of the program's own becomes one of the deck, under another path, once a slide has it.
  useEffect(() => void api.readLayouts().then(setLayouts), [api, details?.layoutPath])
  if (!shown || !details) return null
  const { background, bgOwn } = shown.slide
  const edit = (...ops: EditOp[]): void =>
    void editor.edit(editor.snapshot.slideIds.flatMap(slide => ops.map(op => ({ ...op, target: { slide } }))))
  const setColour = (color: string): void => edit({ op: 'setBackground', kind: 'solid', color })
  const { cx: width, cy: height } = editor.snapshot.deck.size
  const sizeNow = SIZES.find(({ value }) => value === `${width} ${height}`)?.value ?? ''
  const { transition, advanceMs, headerFooter, layoutPath = '' } = details
  const forAll = (): void => {
    const slides = editor.snapshot.deck.slides.map(({ id }) => ({ slide: id }))
    void editor.edit(
      slides.flatMap(target => [
        { op: 'setTransition', target, kind: transition },
        { op: 'setAdvanceTime', target, ms: advanceMs },
      ]),
    )
  }
  const setFooter = (change: Partial<typeof headerFooter>): void =>
    void editor.edit([{ op: 'applyHeaderFooter', settings: { ...headerFooter, ...change } }])
  return (
    <>
      <PanelGroup title={t('layout')}>
        <PanelRow>
          <Dropdown
            ariaLabel={t('layout')}
            value={layoutPath}
            options={layouts.map(({ path, name }) => ({ value: path, label: layoutName(name, t) }))}
            onPick={path => edit({ op: 'setSlideLayout', layoutPath: path })}
          />
          <Button onClick={() => edit({ op: 'setSlideLayout' })}>{t('reset')}</Button>
        </PanelRow>
      </PanelGroup>
      <PanelGroup title={t('background')}>
        <ColourField
          label={t('background')}
          groups={slidePalette(editor, t)}
          current={bgOwn ? (background.kind === 'solid' ? background.color.slice(0, 7).toUpperCase() : undefined) : null}
          none={{ label: t('fromLayout'), onPick: () => edit({ op: 'setBackground', kind: 'reset' }) }}
          onPick={setColour}
          onPickOther={hex => setColour(`#${hex}`)}
        />
      </PanelGroup>
      <PanelGroup title={t('transition')}>
        <Dropdown
          ariaLabel={t('transition')}
          value={transition}
          options={Object.entries(TRANSITIONS).map(([value, key]) => ({ value, label: t(key) }))}
          onPick={kind => edit({ op: 'setTransition', kind })}
        />
        <Field label={t('goOnAfter')}>
          <NumberField
            value={advanceMs === null ? undefined : advanceMs / 1000}
            unit="s"
            least={0}
            most={3600}
            placeholder={t('onClick')}
            onApply={seconds => edit({ op: 'setAdvanceTime', ms: Math.round(seconds * 1000) })}
            onClear={() => edit({ op: 'setAdvanceTime', ms: null })}
          />
        </Field>
        <Button size="small" onClick={forAll}>
          {t('forAllSlides')}
        </Button>
      </PanelGroup>
      <PanelGroup title={t('slideShow')}>
        <Option>
          <Checkbox checked={isHidden} onChange={() => void toggleHidden(editor)} />
          {t('leaveOut')}
        </Option>
      </PanelGroup>
      <PanelGroup title={t('allSlides')}>
        <PanelRow>
          <Field label={t('theme')}>
            <Dropdown
              ariaLabel={t('theme')}
              value=""
              options={[{ value: '', label: t('choose'), disabled: true }, ...THEMES.map(({ name }) => ({ value: name, label: name }))]}
              onPick={name =>
                void editor.edit([{ op: 'applyTheme', ...THEMES.find(theme => theme.name === name) }]).then(() => editor.readTheme())
              }
            />
          </Field>
          <Field label={t('slideSize')}>
            <Dropdown
              ariaLabel={t('slideSize')}
              value={sizeNow}
              options={[
                ...SIZES.map(({ key, value }) => ({ value, label: t(key) })),
                ...(sizeNow === '' ? [{ value: '', label: t('otherSize'), disabled: true }] : []),
              ]}
              onPick={picked => {
                const [cx, cy] = picked.split(' ').map(Number)
                void editor.edit([{ op: 'setSlideSize', cx, cy }])
              }}
            />
          </Field>
        </PanelRow>
        <Field label={t('footer')}>
          <AppliedText value={headerFooter.footer ?? ''} placeholder={t('none')} onApply={text => setFooter({ footer: text || null })} />
        </Field>
        <Option>
          <Checkbox checked={headerFooter.slideNum} onChange={() => setFooter({ slideNum: !headerFooter.slideNum })} />
          {t('slideNumbers')}
        </Option>
      </PanelGroup>
    </>
  )
}
