// What moves on the slide, in the order in which it does. Rows are dragged; that of the selected element is open.

import { ListVideo, Play, Plus } from 'lucide-react'
import { useRef, useState, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react'
import type { SlideAnimation, SlideDetails } from '../../../main/hosts/slides/channels'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, dragThumbnails } from '../../../page/ui'
import { SidePanel, useStore } from '../../editor'
import { findNode, hasText, nameOf, ownNodes, paragraphsOf, plainText } from '../deck/nodes'
import { useSlideDetails } from '../desk/use-details'
import { clickOf } from '../shown/steps'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { kindOf } from '../desk/labels'
import { AnimationFields, EFFECTS } from './AnimationFields'
import './animation-panel.css'

/**
 * What an added animation starts with. When several elements are added at once, those after the
 * first get another trigger.
 */
const NEW = { effect: 'fade', trigger: 'onClick', durationMs: 500, delayMs: 0 } as const

/**
 * The rows come from the details of the slide, or from `ahead` while a change is under way.
 * Everything that changes them goes through `set`, and which row is open follows from the
 * selection and `picked`.
 */
export function AnimationPanel({ desk, onClose }: { desk: SlidesDesk; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const { editor, canvas } = desk
  const details = useSlideDetails(editor)
  /** What becomes of them until the host tells: the next click or key is meant for the rows as they are then. */
  const [ahead, setAhead] = useState<{ of: SlideDetails; animations: readonly SlideAnimation[] }>()
  // `ahead` counts only while `details` is the same object that it was made from. As soon as new
  // details arrive it is passed over, without having to be cleared.
  const animations = (ahead?.of === details ? ahead?.animations : details?.animations) ?? []
  const selected = useStore(editor.store, snapshot => snapshot.selected)
  const list = useRef<HTMLOListElement>(null)
  const [dropLine, setDropLine] = useState<CSSProperties>()
  // One element may have several animations, so the selection alone does not tell which row is
  // meant.
  const [picked, setPicked] = useState<number>()
  const { shown } = editor
  // Stands behind all hooks, since React needs them called in the same order each time.
  if (!shown) return null
  const nodes = ownNodes(shown.slide)
  const nodeOf = ({ sourceId }: Pick<SlideAnimation, 'sourceId'>) => nodes.find(candidate => candidate.sourceId === sourceId)
  const nameFor = (animation: Pick<SlideAnimation, 'sourceId' | 'paragraph'>): string => {
    const node = nodeOf(animation)
    if (!node) return t('shape')
    const { paragraph } = animation
    const text = !hasText(node) ? '' : paragraph === undefined ? plainText(node) : (paragraphsOf(node)[paragraph] ?? '')
    // A text of 28 characters stays whole; one of 29 is cut to 27 and the ellipsis. Without any
    // text the kind of the element serves as its name.
    return (text.length > 28 ? `${text.slice(0, 27).trimEnd()}…` : text) || t(kindOf(node))
  }
  // `make` runs twice: at once on the rows as shown, and again inside the edit on the list that
  // the host has by then. It must therefore work from its arguments alone and change nothing else.
  const set = (make: (now: readonly SlideAnimation[], slide: RenderSlide) => readonly SlideAnimation[]): void => {
    if (details) setAhead({ of: details, animations: make(animations, shown.slide) })
    const edit = editor.editShown(async ({ id, slide }) => {
      // Read anew when the turn of this edit comes, because `setAnimations` is given the whole
      // list: one made from the rows shown could drop what earlier edits did.
      const now = (await editor.api.readSlideDetails(id))?.animations ?? []
      return [{ op: 'setAnimations', target: { slide: id }, items: make(now, slide) }]
    })
    // An edit that was not applied brings no new details, so the rows shown ahead have to be taken
    // back here.
    void edit.then(({ applied }) => applied || setAhead(undefined))
  }
  const chosen = nodes.find(node => nameOf(node) === selected[0])
  const isChosen = (animation: SlideAnimation): boolean => chosen !== undefined && chosen.sourceId === animation.sourceId
  // The picked row stays open only while it belongs to the selected element. Otherwise the first
  // row of that element opens, or none, as `findIndex` then gives -1.
  const open = picked !== undefined && animations[picked] && isChosen(animations[picked]) ? picked : animations.findIndex(isChosen)
  // Both are needed: the selection says whose rows may open, `picked` which of them does.
  const pick = (at: number): void => {
    const node = nodeOf(animations[at]!)
    setPicked(at)
    if (node) editor.select([nameOf(node)])
  }
  /** `place` counts the rows before it, itself included. */
  const move = (at: number, place: number): void => {
    // Taking the row out moves those behind it up by one. Row 1 dropped at place 3 lands at 2,
    // while row 2 dropped at place 0 lands at 0. Places `at` and `at + 1` are both where the row
    // already is.
    const to = place > at ? place - 1 : place
    if (to === at || to < 0 || to >= animations.length) return
    setPicked(to)
    // The row is taken from `now` itself, as the first splice answers a copy without it. With A,
    // B, C and a move from 0 to 2 this gives B, C, A.
    set(now => now.toSpliced(at, 1).toSpliced(to, 0, now[at]!))
  }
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
                  const isUp = event.key === 'ArrowUp'
                  // Down is `at + 2` because the place counts the row itself: row 1 gets place 3
                  // and lands at 2. Rows are keyed by their index, so focus would stay at the old
                  // position by itself.
                  move(at, isUp ? at - 1 : at + 2)
                  // The next key is for the same one.
                  list.current!.querySelectorAll<HTMLElement>(':scope > li > button')[isUp ? at - 1 : at + 1]?.focus()
                }}
              >
                <b>{animation.trigger === 'onClick' ? clickOf(animations, at) : ''}</b>
                <span>{nameFor(animation)}</span>
                <small>{t(EFFECTS[animation.effect])}</small>
              </button>
              {at === open && (
                <AnimationFields
                  desk={desk}
                  slide={shown.slide}
                  animation={animation}
                  onChange={make => set(now => now.toSpliced(at, 1, ...now.slice(at, at + 1).flatMap(make)))}
                />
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
                // Names are looked up when the function runs, as an element may have got another
                // one since it was selected.
                const found = selected.flatMap(name => findNode(slide, editor.slides.nameNow(name)) ?? [])
                // Elements inside a group are left out.
                const added = found.flatMap(({ node, group }) => (group ? [] : node.sourceId))
                // Several come together.
                return [...now, ...added.map((sourceId, at) => ({ sourceId, ...NEW, ...(at > 0 && { trigger: 'withPrev' as const }) }))]
              })
            }
          >
            <Plus aria-hidden />
            {t('animate', { name: nodes.flatMap(node => (selected.includes(nameOf(node)) ? nameFor(node) : [])).join(', ') })}
          </Button>
        </div>
      )}
    </SidePanel>
  )
}
