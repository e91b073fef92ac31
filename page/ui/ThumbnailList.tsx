// Pages or slides as small pictures: in a column beside the document, or spread over the window. Several can be selected and moved.

import {
  Fragment,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
} from 'react'
import { dragThumbnails, optionsOf } from './thumbnail-drag'
import { placeAfterKey } from './walking'
import './thumbnails.css'

/** Pictures are drawn this far before they come into sight. */
const NEAR = '100% 0px'

export interface ThumbnailListProps<Item> {
  label: string
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** What a screen reader says: "Slide 4, Three ways to settle". */
  nameOf: (item: Item, index: number) => string
  selected: readonly string[]
  /** The one that the document shows. */
  current: string | undefined
  /** `current` is among the keys, which come in the order of the list. */
  onSelect: (keys: readonly string[], current: string) => void
  /** Double click, or Enter. */
  onOpen?: (key: string) => void
  onMove?: (arrange: Arrange, moved: readonly string[]) => void
  /** A right click or its key; what it was given on is selected by then. */
  onMenu?: (at: { x: number; y: number }, anchor: Element) => void
  /** For keys of the editor's own. */
  onKeyDown?: (event: KeyboardEvent) => void
  isGrid?: boolean
  /** Stands before the item, over the whole width. */
  headingOf?: (item: Item, index: number) => ReactNode
  /** Stands behind the last item. */
  end?: ReactNode
  /** The picture is an element with the class "ui-thumbnail". Far from sight it may be empty, at its true size. */
  children: (item: Item, state: { index: number; isNear: boolean }) => ReactNode
}

/** Answers the keys in their new order, and the same where nothing moves. Who has to wait asks for it then: others may have moved meanwhile. */
type Arrange = (order: readonly string[]) => readonly string[]

type Modifiers = Pick<KeyboardEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>

export function ThumbnailList<Item>(props: ThumbnailListProps<Item>) {
  const {
    label,
    items,
    keyOf,
    nameOf,
    selected,
    current,
    onSelect,
    onOpen,
    onMove,
    onMenu,
    isGrid = false,
    headingOf,
    end,
    children,
  } = props
  const list = useRef<HTMLDivElement>(null)
  /** Where Shift begins. */
  const anchor = useRef<string>(undefined)
  const keys = items.map(keyOf)
  const at = Math.max(0, keys.indexOf(current ?? ''))
  const [dropLine, setDropLine] = useState<CSSProperties>()
  const observe = useNearness(list)

  useLayoutEffect(() => {
    const shown = list.current!.querySelector<HTMLElement>('[data-current]')
    const showWhole = (): void => void shown?.scrollIntoView({ block: 'nearest' })
    showWhole()
    // What takes room beside the list may come back in the same moment, and then no size has changed.
    requestAnimationFrame(showWhole)
    // Pasted ones are shown by the editor, and the frame of the focus must not stay around another.
    if (optionsOf(list.current!).some(option => option === document.activeElement)) shown?.focus({ preventScroll: true })
  }, [current, isGrid])
  // What takes room beside the list does not cover the current item.
  useLayoutEffect(() => {
    const { current: element } = list
    let height = element!.clientHeight
    const observer = new ResizeObserver(() => {
      const shown = element!.querySelector<HTMLElement>('[data-current]')
      const { top } = element!.getBoundingClientRect()
      const place = shown?.getBoundingClientRect()
      if (place && place.bottom > top && place.top < top + height) shown!.scrollIntoView({ block: 'nearest' })
      height = element!.clientHeight
    })
    observer.observe(element!)
    return () => observer.disconnect()
  }, [])
  // The focus stays here when the picture that has it is deleted. React tells of no blur then.
  const hasFocus = useRef(false)
  useLayoutEffect(() => {
    if (hasFocus.current && !list.current!.contains(document.activeElement)) {
      list.current!.querySelector<HTMLElement>('[data-current]')?.focus()
    }
  })

  const select = (index: number, { shiftKey, ctrlKey, metaKey }: Modifiers): void => {
    const key = keys[index]!
    if (shiftKey) {
      const start = Math.max(0, keys.indexOf(anchor.current ?? current ?? ''))
      return onSelect(keys.slice(Math.min(start, index), Math.max(start, index) + 1), key)
    }
    anchor.current = key
    if (!ctrlKey && !metaKey) return onSelect([key], key)
    const isAdded = !selected.includes(key)
    const next = keys.filter(other => (other === key ? isAdded : selected.includes(other)))
    if (next.length > 0) onSelect(next, isAdded || key !== current ? (isAdded ? key : current!) : next[0]!)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>): void => {
    const options = optionsOf(event.currentTarget)
    const columns = isGrid ? columnsOf(options) : 1
    const next = placeAfterKey(event, at, keys.length, columns)
    if (event.altKey && next !== undefined) moveBy(Math.sign(next - at))
    else if (next !== undefined) {
      select(next, { ...NO_MODIFIERS, shiftKey: event.shiftKey })
      options[next]!.focus()
    } else if (event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey)) onSelect(keys, keys[at]!)
    else if (event.key === 'Enter' && onOpen) onOpen(keys[at]!)
    else return props.onKeyDown?.(event)
    event.preventDefault()
    event.stopPropagation()
  }
  const moveBy = (step: number): void =>
    onMove?.(order => {
      // Some may not be listed.
      const listed = order.filter(key => keys.includes(key))
      const others = listed.filter(key => !selected.includes(key))
      const place = listed.findIndex(key => selected.includes(key)) + step
      return place < 0 || place > others.length ? order : arranged(order, selected, others[place])
    }, selected)
  const press = (event: PointerEvent, index: number): void => {
    if (event.button !== 0) return
    const key = keys[index]!
    const isOneOfSeveral = selected.includes(key) && isPlain(event)
    if (!isOneOfSeveral) select(index, event)
    if (!onMove) return
    const moved = isOneOfSeveral ? keys.filter(other => selected.includes(other)) : [key]
    const drop = (place: number): void => {
      const next = keys.slice(place).find(other => !moved.includes(other))
      onMove(order => arranged(order, moved, next), moved)
    }
    dragThumbnails(event, { list: list.current!, isGrid, showLine: setDropLine, drop })
  }
  const onContextMenu = (event: MouseEvent, index: number): void => {
    if (!onMenu) return
    event.preventDefault()
    if (!selected.includes(keys[index]!)) select(index, NO_MODIFIERS)
    onMenu({ x: event.clientX, y: event.clientY }, event.currentTarget)
  }

  return (
    <div
      ref={list}
      className="ui-thumbnails"
      data-grid={isGrid ? '' : undefined}
      role="listbox"
      aria-multiselectable
      aria-label={label}
      onKeyDown={onKeyDown}
      onFocus={() => void (hasFocus.current = true)}
      onBlur={() => void (hasFocus.current = false)}
    >
      {items.map((item, index) => {
        const key = keys[index]!
        return (
          <Fragment key={key}>
            {headingOf?.(item, index)}
            <div
              role="option"
              aria-label={nameOf(item, index)}
              aria-selected={selected.includes(key)}
              data-current={key === current ? '' : undefined}
              tabIndex={index === at ? 0 : -1}
              onPointerDown={event => press(event, index)}
              // This one is selected alone, out of several that could have been dragged.
              onClick={event => isPlain(event) && selected.length > 1 && select(index, event)}
              onDoubleClick={() => onOpen?.(key)}
              onContextMenu={event => onContextMenu(event, index)}
            >
              <Nearness observe={observe}>{isNear => children(item, { index, isNear })}</Nearness>
            </div>
          </Fragment>
        )
      })}
      {end}
      {dropLine && <span className="ui-drop-line" style={dropLine} />}
    </div>
  )
}

const NO_MODIFIERS: Modifiers = { shiftKey: false, ctrlKey: false, metaKey: false }

function isPlain({ shiftKey, ctrlKey, metaKey }: Modifiers): boolean {
  return !shiftKey && !ctrlKey && !metaKey
}

/** `next` is missing at the end. */
function arranged(order: readonly string[], moved: readonly string[], next: string | undefined): readonly string[] {
  const others = order.filter(key => !moved.includes(key))
  const place = next === undefined ? others.length : others.indexOf(next)
  return place < 0 ? order : others.toSpliced(place, 0, ...order.filter(key => moved.includes(key)))
}

/** How many stand in the first row. */
function columnsOf(options: readonly HTMLElement[]): number {
  const next = options.findIndex(option => option.offsetTop > options[0]!.offsetTop)
  return next < 0 ? options.length : next
}

type Observe = (element: Element, tell: (isNear: boolean) => void) => () => void

/** Draws its children anew when they come near the screen or leave it, and nothing else of the list. */
function Nearness({ observe, children }: { observe: Observe; children: (isNear: boolean) => ReactNode }) {
  const place = useRef<HTMLSpanElement>(null)
  const [isNear, setNear] = useState(false)
  useEffect(() => observe(place.current!.parentElement!, setNear), [observe])
  return (
    <>
      <span ref={place} hidden />
      {children(isNear)}
    </>
  )
}

function useNearness(list: RefObject<HTMLElement | null>): Observe {
  const [observe] = useState(() => {
    const listeners = new Map<Element, (isNear: boolean) => void>()
    let observer: IntersectionObserver | undefined
    return (element: Element, tell: (isNear: boolean) => void): (() => void) => {
      observer ??= new IntersectionObserver(
        entries => {
          for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
        },
        { root: list.current, rootMargin: NEAR },
      )
      listeners.set(element, tell)
      observer.observe(element)
      return () => {
        listeners.delete(element)
        observer!.unobserve(element)
      }
    }
  })
  return observe
}
