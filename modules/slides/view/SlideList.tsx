// All slides as small pictures, with the names of their sections.

import { ArrowDown, ArrowUp, ChevronDown, ChevronRight, Ellipsis, X } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { useStrings } from '../../../page/strings'
import {
  AppliedText,
  Dropdown,
  Field,
  IconButton,
  KeepingKeys,
  Menu,
  MenuButton,
  MenuItem,
  MenuLine,
  ThumbnailList,
} from '../../../page/ui'
import { CommandItem, useStore } from '../../editor'
import { listenForSlides } from '../canvas/slide-clipboard'
import type { DeckEditor } from '../deck/deck-editor'
import { addSection, addSlide, moveSlides, pasteAgain, type PasteMode } from '../deck/slide-edits'
import { finishWork } from '../editing/open-deck'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import { CutAndCopy, Paste } from '../commands/ClipboardItems'
import type { SlidesCommands } from '../commands/commands'
import type { SlidesDesk } from '../desk/desk'
import { useSlideNames } from '../desk/labels'
import { Thumbnail } from '../shown/Thumbnail'
import { useListedSlides } from './folded-sections'
import './slide-list.css'

/**
 * The selection is not kept here. A pick in the list goes to the editor, and comes back through
 * the store as slideId and slideIds. The state of this component is just what concerns the list
 * itself: an open menu, a section being added and the one whose name is to be written.
 */
export function SlideList({ desk, commands }: { desk: SlidesDesk; commands: SlidesCommands }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor } = desk
  // The numbers count from 1 and belong to the ids. Slide number 5 goes to nameOf as place 4 and
  // to its Thumbnail as 5. Each listed id must have a number, since both uses below assert it.
  const { slides, numbers, sections, folded, fold } = useListedSlides(editor)
  const { slideId, slideIds } = useStore(editor.store, snapshot => ({ slideId: snapshot.slideId, slideIds: snapshot.slideIds }))
  const nameOf = useSlideNames(editor)
  // Undefined while the menu is closed. Otherwise it holds the point and the element that the list
  // reported for it.
  const [menu, setMenu] = useState<{ at: { x: number; y: number }; anchor: Element }>()
  /** The section whose name is about to be written. */
  const [newSection, setNewSection] = useState<string>()
  // True from the pick in the menu until addSection has settled. KeepingKeys is mounted for just
  // that time, because the field for the name does not exist yet.
  const [isAdding, setAdding] = useState(false)
  const addNamedSection = async (): Promise<void> => {
    setAdding(true)
    try {
      // The id that comes back makes the SectionName of that id the asked one. React puts this
      // change and the one in the finally block into one render, so KeepingKeys goes in the same
      // render that asks for the name.
      setNewSection(await addSection(editor, t('newSection'), t('defaultSection')))
    } finally {
      // Also after a failure, or KeepingKeys would stay mounted with no field to follow it.
      setAdding(false)
    }
  }
  const list = useRef<HTMLElement>(null)
  // The nav is rendered in every case, so the ref is set when effects run. What listenForSlides
  // returns is React's cleanup, which ends the listening for an old desk before that for a new one
  // begins.
  useEffect(() => listenForSlides(desk, list.current!), [desk])
  const onKeyDown = (event: KeyboardEvent): void => {
    // Other keys are left to the list. A Delete pressed in a section's name does not arrive here,
    // since its heading stops the event. Otherwise correcting a name would delete slides.
    if (event.key !== 'Delete') return
    event.preventDefault()
    commands['delete-slide'].run()
  }
  // The map is keyed by the slide that the names stand before, and one slide can have several of
  // them. Called without a slide it looks under the key undefined, which gives the names that
  // stand after the last slide. A slide without an entry gets no heading.
  const namesBefore = (slide?: string): ReactNode =>
    sections.get(slide)?.map(id => {
      const isFolded = folded.has(id)
      return (
        <SectionName
          key={id}
          editor={editor}
          id={id}
          isAsked={id === newSection}
          onAsked={() => setNewSection(undefined)}
          isFolded={isFolded}
          onFold={() => fold(id, !isFolded)}
        />
      )
    })
  return (
    <nav ref={list} className="slide-list" data-region="slides">
      <ThumbnailList
        label={t('slides')}
        items={slides}
        keyOf={id => id}
        nameOf={id => nameOf(id, numbers.get(id)! - 1)}
        selected={slideIds}
        current={slideId}
        onSelect={(ids, current) => {
          // The text is closed first, while its slide is still the one shown. Only then do the
          // selected elements and the slide change.
          desk.text.close()
          // Commands are meant for the slides from now on.
          editor.select([])
          // The first argument becomes the slide that is worked on, the second the whole selection
          // of slides.
          editor.showSlide(current, ids)
        }}
        onOpen={() => void addSlide(editor)}
        onMove={(arrange, moved) => void moveSlides(editor, arrange, moved)}
        onMenu={(at, anchor) => setMenu({ at, anchor })}
        onKeyDown={onKeyDown}
        headingOf={namesBefore}
        end={namesBefore()}
      >
        {(id, { isNear }) => <Thumbnail editor={editor} id={id} number={numbers.get(id)!} isNear={isNear} prefix={`list-${id}-`} />}
      </ThumbnailList>
      <PasteAs desk={desk} />
      {isAdding && <KeepingKeys />}
      {menu && (
        <Menu anchor={menu.anchor} at={menu.at} onClose={() => setMenu(undefined)}>
          <CommandItem command={commands['new-slide']} />
          <MenuLine />
          <CutAndCopy />
          <Paste desk={desk} />
          <CommandItem command={commands['duplicate-slide']} />
          <CommandItem command={commands['hide-slide']} />
          <CommandItem command={commands['delete-slide']} />
          <MenuLine />
          <MenuItem onPick={() => void addNamedSection()}>{t('addSection')}</MenuItem>
        </Menu>
      )}
    </nav>
  )
}

/**
 * The mode that pasteAgain understands, and the key of its words. The order is that of the
 * dropdown. The cast in onPick holds because its options are made from this table alone.
 */
const PASTE_MODES: [PasteMode, SlidesKey][] = [
  ['deck', 'lookOfDeck'],
  ['source', 'ownLook'],
  ['picture', 'picture'],
]

/** Below the list after slides were pasted, until something else changes. */
function PasteAs({ desk }: { desk: SlidesDesk }) {
  const { editor, view } = desk
  const t = useStrings(SLIDES_STRINGS)
  const pasted = useStore(view, snapshot => snapshot.pasted)
  const state = useStore(editor.store, ({ deck }) => deck.state)
  const [isBusy, setBusy] = useState(false)
  // The paste remembers the state of the deck it led to, and any other state means that something
  // has changed since. Pasting again changes the deck too, before the new paste is noted, so
  // isBusy keeps the field in place meanwhile. The hooks stand above this return because React
  // needs them in every render.
  if (!pasted || (pasted.state !== state && !isBusy)) return null
  const change = async (mode: PasteMode): Promise<void> => {
    setBusy(true)
    await finishWork(desk)
    // The result replaces the noted paste, so the comparison above starts again from the new state
    // and the dropdown shows the new mode.
    view.change({ pasted: await pasteAgain(editor, pasted, mode) })
    setBusy(false)
  }
  return (
    <div className="slide-paste-as">
      <Field label={t('pasteAs')}>
        <Dropdown
          ariaLabel={t('pasteAs')}
          disabled={isBusy}
          value={pasted.mode}
          options={PASTE_MODES.map(([value, key]) => ({ value, label: t(key) }))}
          onPick={mode => void change(mode as PasteMode)}
        />
      </Field>
    </div>
  )
}

interface SectionNameProps {
  editor: DeckEditor
  id: string
  /** Its name is about to be written. It gets the keyboard for that, once. */
  isAsked: boolean
  /**
   * Called as soon as the field has the keyboard. The list then forgets the id, or the heading
   * would take the keyboard again when it is mounted anew.
   */
  onAsked: () => void
  isFolded: boolean
  onFold: () => void
}

/** It is renamed where it stands. */
function SectionName({ editor, id, isAsked, onAsked, isFolded, onFold }: SectionNameProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Place and last decide which moves are offered. With three sections last is 2, so place 0
  // cannot go up and place 2 cannot go down. A single section can do neither.
  const { name, place, last } = useStore(editor.store, ({ deck: { sections } }) => ({
    name: sections.find(section => section.id === id)?.name ?? '',
    place: sections.findIndex(section => section.id === id),
    last: sections.length - 1,
  }))
  const field = useRef<HTMLInputElement>(null)
  // The list passes a new onAsked in every render. As an effect event this calls the latest one
  // without making it a dependency, so the effect below runs for a change of isAsked and not for
  // each render.
  const giveKeyboard = useEffectEvent(() => {
    field.current?.focus()
    onAsked()
  })
  // Before the next key: the name may be typed already.
  useLayoutEffect(() => {
    if (isAsked) giveKeyboard()
  }, [isAsked])
  const move = (dir: 'up' | 'down'): void => void editor.edit([{ op: 'moveSection', id, dir }])
  return (
    // Keys of the list are not meant here, but for the one that leads back to the slide.
    <h3 onKeyDown={event => event.key !== 'Escape' && event.stopPropagation()}>
      <IconButton
        size="small"
        icon={isFolded ? <ChevronRight /> : <ChevronDown />}
        label={t(isFolded ? 'unfoldSection' : 'foldSection')}
        aria-expanded={!isFolded}
        onClick={onFold}
      />
      <AppliedText
        ref={field}
        aria-label={t('renameSection')}
        value={name}
        onApply={text => void editor.edit([{ op: 'renameSection', id, name: text }])}
      />
      <MenuButton label={t('section')} button={<IconButton size="small" icon={<Ellipsis />} label={t('section')} />}>
        <MenuItem icon={<ArrowUp />} isDisabled={place === 0} onPick={() => move('up')}>
          {t('moveUp')}
        </MenuItem>
        <MenuItem icon={<ArrowDown />} isDisabled={place === last} onPick={() => move('down')}>
          {t('moveDown')}
        </MenuItem>
        <MenuItem icon={<X />} onPick={() => void editor.edit([{ op: 'removeSection', id }])}>
          {t('removeSection')}
        </MenuItem>
      </MenuButton>
    </h3>
  )
}
