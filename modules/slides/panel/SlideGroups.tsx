// What belongs to the slide itself, and to all of them.

import { useEffect, useState } from 'react'
import type { EditOp, OfferedLayout, SlideDetails } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import {
  AppliedText,
  Button,
  Checkbox,
  Dropdown,
  Field,
  NumberField,
  Option,
  PanelGroup,
  PanelRow,
  type DropdownOption,
} from '../../../page/ui'
import { useStore } from '../../editor'
import { fillSlides } from '../editing/fills'
import { fullLayoutName } from '../deck/layout-names'
import { LayoutPicture } from '../shown/LayoutPicture'
import { openLayouts } from '../editing/layout-view'
import { changeLayout, toggleHidden } from '../deck/slide-edits'
import { THEMES, themeWith } from '../deck/themes'
import { useSlideDetails } from '../desk/use-details'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { FillFields } from './FillFields'

/**
 * Typed by the transitions of SlideDetails, so a new kind without a text does not compile. The
 * dropdown lists them in this order.
 */
const TRANSITIONS: Record<SlideDetails['transition'], SlidesKey> = {
  none: 'transitionNone',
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

/** What a slide waits when nobody has said how long. */
const USUAL_MS = 20_000

/**
 * Width and height in EMU, joined by one space. SizeField compares these strings with one it
 * builds the same way, so the form must stay equal in both. The first is 16:9, the second 4:3.
 */
const SIZES: readonly { value: string; key: SlidesKey }[] = [
  { value: '12192000 6858000', key: 'wide' },
  { value: '9144000 6858000', key: 'standard' },
]

interface GroupProps {
  desk: SlidesDesk
  details: SlideDetails
  /** Edits all selected slides. */
  edit: (op: EditOp) => void
}

/**
 * Draws the groups of the slide first and those of the whole deck last. The details describe one
 * slide, yet `edit` writes to the whole slide selection, so a change made here also overwrites
 * differing values on the other selected slides.
 */
export function SlideGroups({ desk }: { desk: SlidesDesk }) {
  const { editor } = desk
  const t = useStrings(SLIDES_STRINGS)
  const details = useSlideDetails(editor)
  // Gives a plain boolean; a slide that is not found counts as not hidden.
  const isHidden = useStore(editor.store, ({ slideId, deck }) => deck.slides.find(({ id }) => id === slideId)?.isHidden === true)
  // Has to stay below the hooks: returning earlier would change how many of them run once the
  // details arrive.
  if (!details) return null
  // Makes one copy of the op for each selected slide and sends them in a single call. With slides
  // a and b selected, a 'setTransition' becomes two ops, one with target a and one with target b.
  const edit = (op: EditOp): void => void editor.edit(editor.snapshot.slideIds.map(slide => ({ ...op, target: { slide } })))
  const parts = { desk, details, edit }
  return (
    <>
      <LayoutGroup {...parts} />
      <BackgroundGroup {...parts} />
      <TransitionGroup {...parts} />
      <PanelGroup title={t('slideShow')}>
        <Option>
          <Checkbox checked={isHidden} onChange={() => void toggleHidden(editor)} />
          {t('leaveOut')}
        </Option>
      </PanelGroup>
      <PanelGroup title={t('allSlides')}>
        <PanelRow>
          <ThemeField desk={desk} />
          <SizeField desk={desk} />
        </PanelRow>
        <FooterFields {...parts} />
      </PanelGroup>
    </>
  )
}

/**
 * Offers the layouts that the api reads, with the one of the slide as the current value. The list
 * starts empty and fills when the first read is done.
 */
function LayoutGroup({ desk, details, edit }: GroupProps) {
  const { api, editor } = desk
  const t = useStrings(SLIDES_STRINGS)
  const [layouts, setLayouts] = useState<readonly OfferedLayout[]>([])
  // Also the dependency that makes the effect read the list again after a change of layout.
  const { layoutPath = '' } = details
  // A layout of the program's own becomes one of the deck, under another path, once a slide has it.
  useEffect(() => void api.readLayouts().then(setLayouts), [api, layoutPath])
  const choices = layouts.map((layout): DropdownOption => {
    const label = fullLayoutName(layout, t)
    const render = (
      <>
        <LayoutPicture editor={editor} path={layout.path} />
        {label}
      </>
    )
    return { value: layout.path, label, render }
  })
  // Until its name is known the field is empty: the path of its part tells nobody anything.
  if (!choices.some(({ value }) => value === layoutPath)) choices.push({ value: layoutPath, label: '', disabled: true })
  // Reset sends 'setSlideLayout' without naming a layout; `edit` only adds the slides. Picking
  // another layout goes through changeLayout instead, which gets the path.
  return (
    <PanelGroup title={t('layout')}>
      <Dropdown ariaLabel={t('layout')} value={layoutPath} options={choices} onPick={path => void changeLayout(editor, path)} />
      <PanelRow>
        <Button onClick={() => edit({ op: 'setSlideLayout' })}>{t('reset')}</Button>
        <Button onClick={() => void openLayouts(desk)}>{t('editLayouts')}…</Button>
      </PanelRow>
    </PanelGroup>
  )
}

/**
 * Reads the background from the drawing of the shown slide, not from the details, and stays away
 * until there is such a drawing.
 */
function BackgroundGroup({ desk, edit }: GroupProps) {
  const { editor } = desk
  const t = useStrings(SLIDES_STRINGS)
  const slide = useStore(editor.store, ({ drawings, slideId }) => drawings.get(slideId ?? '')?.slide)
  if (!slide) return null
  // A background that is not the slide's own is shown as "none", which bears the name of the
  // layout here. `isBare` is the opposite of what the checkbox says: while graphics are shown it
  // is false, and a click sends hidden: true.
  const { background, bgOwn, bgGraphicsHidden: isBare = false } = slide
  return (
    <PanelGroup title={t('background')}>
      <FillFields
        desk={desk}
        label={t('background')}
        none={t('layout')}
        fill={bgOwn ? background : { kind: 'none' }}
        onPick={choice => void fillSlides(editor, choice)}
      />
      <Option>
        <Checkbox checked={!isBare} onChange={() => edit({ op: 'setBackground', kind: 'graphics', hidden: !isBare })} />
        {t('layoutGraphics')}
      </Option>
    </PanelGroup>
  )
}

/**
 * An `advanceMs` of null means that the slide does not go on by itself. Ticking the box then
 * writes USUAL_MS, clearing it writes null again.
 */
function TransitionGroup({ desk: { api, editor }, details, edit }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  const { transition, advanceMs } = details
  // Copies the transition and the time of the shown slide to the whole deck, so it cannot use
  // `edit`, which stops at the selected slides. If the fresh read gives nothing, the details
  // already at hand are used.
  const forAll = (): void =>
    void editor.editShown(async ({ id }) => {
      // What was chosen a moment ago is not in `details` yet.
      const now = (await api.readSlideDetails(id)) ?? details
      // The slides are taken from the snapshot after the read has finished. Each yields two ops,
      // so a deck of 3 slides sends 6 in one go.
      return editor.snapshot.deck.slides.flatMap(({ id: slide }) => [
        { op: 'setTransition', target: { slide }, kind: now.transition },
        { op: 'setAdvanceTime', target: { slide }, ms: now.advanceMs },
      ])
    })
  // The field works in seconds, the op in whole milliseconds: 2.5 becomes 2500. While no time is
  // set the field is disabled and shows 20, the value that ticking the box would write.
  return (
    <PanelGroup title={t('transition')}>
      <Dropdown
        ariaLabel={t('transition')}
        value={transition}
        options={Object.entries(TRANSITIONS).map(([value, key]) => ({ value, label: t(key) }))}
        onPick={kind => edit({ op: 'setTransition', kind })}
      />
      <div className="format-timing">
        <Option>
          <Checkbox
            checked={advanceMs !== null}
            onChange={() => edit({ op: 'setAdvanceTime', ms: advanceMs === null ? USUAL_MS : null })}
          />
          {t('goOnAfter')}
        </Option>
        <NumberField
          aria-label={t('goOnAfter')}
          value={(advanceMs ?? USUAL_MS) / 1000}
          unit="s"
          least={0}
          most={3600}
          disabled={advanceMs === null}
          onApply={seconds => edit({ op: 'setAdvanceTime', ms: Math.round(seconds * 1000) })}
        />
      </div>
      <Button onClick={forAll}>{t('forAllSlides')}</Button>
    </PanelGroup>
  )
}

/**
 * The current theme is not stored by name here but found from the colours of the deck. If
 * themeWith finds none, a disabled entry asking to choose is put in front, so that the dropdown
 * has something to show for that state.
 */
function ThemeField({ desk: { editor } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const theme = useStore(editor.store, ({ deck }) => themeWith(deck.themeColours) ?? '')
  return (
    <Field label={t('theme')}>
      <Dropdown
        ariaLabel={t('theme')}
        value={theme}
        options={[
          ...(theme === '' ? [{ value: '', label: t('choose'), disabled: true }] : []),
          ...Array.from(THEMES.keys(), key => ({ value: key, label: t(key) })),
        ]}
        onPick={key => void editor.edit([{ op: 'applyTheme', ...THEMES.get(key as SlidesKey) }])}
      />
    </Field>
  )
}

function SizeField({ desk: { editor } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  // One string compares by value, where a new object made on each call would differ every time.
  const size = useStore(editor.store, ({ deck }) => `${deck.size.cx} ${deck.size.cy}`)
  // A deck of another size gets an extra, disabled entry, which disappears once one of the two
  // known sizes is set.
  const known = SIZES.find(({ value }) => value === size)?.value ?? ''
  return (
    <Field label={t('size')}>
      <Dropdown
        ariaLabel={t('size')}
        value={known}
        options={[
          ...SIZES.map(({ key, value }) => ({ value, label: t(key) })),
          ...(known === '' ? [{ value: '', label: t('otherSize'), disabled: true }] : []),
        ]}
        onPick={picked => {
          // Undoes the joining: "9144000 6858000" gives cx 9144000 and cy 6858000.
          const [cx, cy] = picked.split(' ').map(Number)
          void editor.edit([{ op: 'setSlideSize', cx, cy }])
        }}
      />
    </Field>
  )
}

/**
 * These settings go out without a target slide, through editor.edit and not through the `edit` of
 * the props. Only the setting that changed is sent.
 */
function FooterFields({ desk: { editor }, details: { headerFooter } }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Two values make three choices: a date of null is none, a date with `dateAuto` is the current
  // one, and a date without it is fixed. Only the fixed one gets a text field of its own.
  const { date, dateAuto = false } = headerFooter
  const setFooter = (change: Partial<typeof headerFooter>): void => void editor.edit([{ op: 'applyHeaderFooter', settings: change }])
  // Emptied texts are sent as null, so clearing the fixed date amounts to choosing none. Both
  // kinds of date are written with the text of today, which gives the fixed one a start that can
  // be typed over.
  return (
    <>
      <Field label={t('footer')}>
        <AppliedText value={headerFooter.footer ?? ''} placeholder={t('none')} onApply={text => setFooter({ footer: text || null })} />
      </Field>
      <PanelRow>
        <Field label={t('date')}>
          <Dropdown
            ariaLabel={t('date')}
            value={date === null ? 'none' : dateAuto ? 'current' : 'fixed'}
            options={[
              { value: 'none', label: t('none') },
              { value: 'current', label: t('currentDate') },
              { value: 'fixed', label: t('fixedDate') },
            ]}
            onPick={kind => setFooter({ date: kind === 'none' ? null : today(), dateAuto: kind === 'current' })}
          />
        </Field>
        <Option>
          <Checkbox checked={headerFooter.slideNum} onChange={() => setFooter({ slideNum: !headerFooter.slideNum })} />
          {t('slideNumbers')}
        </Option>
      </PanelRow>
      {date !== null && !dateAuto && (
        <AppliedText aria-label={t('fixedDate')} value={date} onApply={text => setFooter({ date: text || null })} />
      )}
    </>
  )
}

function today(): string {
  // Follows the language of the page: "en" puts the month first, "de" the day.
  return new Date().toLocaleDateString(document.documentElement.lang)
}
