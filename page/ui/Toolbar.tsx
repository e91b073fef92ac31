// Toolbars of the editors: one stop of the Tab key, arrow keys inside. A press never takes the selection from the document.

import { Toolbar as Parts } from '@base-ui/react/toolbar'
import { Ellipsis } from 'lucide-react'
import {
  createContext,
  useCallback,
  useContext,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
} from 'react'
import { createPortal } from 'react-dom'
import { Button, IconButton, type ButtonProps } from './Button'
import { Dropdown, type DropdownProps } from './Dropdown'
import { PopoverButton } from './Popover'
import './toolbar.css'

export interface ToolbarProps {
  label: string
  /** The name of the button with the groups for which the row has no room. */
  moreLabel: string
  children?: ReactNode
}

interface Row {
  /** Something stands in the panel of the button "…". */
  hasMore: boolean
  /** 0: all is shown. 1: buttons with an icon lose their words. From 2 on: the groups that fold first, second and so on are gone. */
  squeeze: number
  /** Something in the row has another width. */
  fit: () => void
  moreLabel: string
  /** While the panel with the folded groups is open, they are in there. */
  panel: HTMLElement | null
  setPanel: (panel: HTMLElement | null) => void
}

const RowContext = createContext<Row>({
  hasMore: false,
  squeeze: 0,
  fit: () => undefined,
  moreLabel: '',
  panel: null,
  setPanel: () => undefined,
})

export function Toolbar({ label, moreLabel, children }: ToolbarProps) {
  const root = useRef<HTMLDivElement>(null)
  const { squeeze, hasMore, fit } = useSqueeze(root)
  const [panel, setPanel] = useState<HTMLElement | null>(null)
  return (
    <RowContext value={{ squeeze, hasMore, fit, moreLabel, panel, setPanel }}>
      <Parts.Root ref={root} className="ui-toolbar" aria-label={label}>
        {children}
      </Parts.Root>
    </RowContext>
  )
}

export interface ToolbarGroupProps {
  label: string
  /**
   * Groups with 1 are the first to go into the panel of the button "…" when the row gets too narrow, those without a number stay. Those
   * with 0 are always in there.
   */
  folds?: number
  /** Belongs to the group before it: no line parts them. */
  isJoined?: boolean
  children: ReactNode
}

/** Lines between groups draw themselves. */
export function ToolbarGroup({ label, folds, isJoined, children }: ToolbarGroupProps) {
  const row = useContext(RowContext)
  const { squeeze, panel } = row
  const isInRow = folds === undefined || (folds > 0 && squeeze <= folds)
  const group = (
    <Parts.Group
      className="ui-toolbar-group"
      // In the panel its toolbar has the name.
      aria-label={isInRow ? label : undefined}
      data-folds={folds}
      data-joined={isJoined ? '' : undefined}
    >
      {children}
    </Parts.Group>
  )
  if (isInRow) return group
  return (
    <>
      <div hidden data-folds={folds} />
      {panel &&
        createPortal(
          <Parts.Root className="ui-toolbar-folded" aria-label={label} onKeyDown={keepArrows}>
            {/* There is room for words. */}
            <RowContext value={{ ...row, squeeze: 0 }}>{group}</RowContext>
          </Parts.Root>,
          panel,
        )}
    </>
  )
}

/** What follows stands at the end of the row. */
export function ToolbarRoom() {
  const { hasMore, fit, moreLabel } = useContext(RowContext)
  const room = useRef<HTMLSpanElement>(null)
  // The room tells of all that grows or shrinks beside it, and the row when there is no room left.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(fit)
    observer.observe(room.current!)
    observer.observe(room.current!.parentElement!)
    fit()
    return () => observer.disconnect()
  }, [fit])
  return (
    <>
      {hasMore && (
        <PopoverButton label={moreLabel} button={<ToolbarButton className="ui-toolbar-more" icon={<Ellipsis />} label={moreLabel} />}>
          {close => <FoldedGroups onClose={close} />}
        </PopoverButton>
      )}
      <span ref={room} className="ui-toolbar-room" />
    </>
  )
}

/** The groups put themselves here. What opens nothing further closes the panel. */
function FoldedGroups({ onClose }: { onClose: () => void }) {
  const { setPanel } = useContext(RowContext)
  const panel = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(onClose)
  useLayoutEffect(() => {
    const element = panel.current!
    const onClick = ({ target }: Event): void => {
      // The button hears of the click after this panel, and must still be there.
      if ((target as Element).closest('button:not([aria-haspopup])')) setTimeout(close)
    }
    element.addEventListener('click', onClick)
    setPanel(element)
    return () => setPanel(null)
  }, [setPanel])
  return <div ref={panel} className="ui-toolbar-panel" />
}

export interface ToolbarButtonProps extends Omit<ComponentProps<'button'>, 'aria-label'> {
  label: string
  /** With an icon the label is the button's name and screen tip, without one its text. */
  icon?: ReactNode
  /** The label stands beside the icon, as long as there is room. */
  hasWord?: boolean
  /** As menus write it: "Control+B". */
  shortcut?: string
  /** For buttons that switch something on and off. */
  isPressed?: boolean
}

export function ToolbarButton({ label, icon, hasWord, shortcut, isPressed, ...rest }: ToolbarButtonProps) {
  const { squeeze } = useContext(RowContext)
  const look: ButtonProps = { look: 'quiet', size: 'small', 'aria-pressed': isPressed, onMouseDown: event => event.preventDefault() }
  return (
    <Parts.Button
      {...rest}
      render={
        icon && !(hasWord && squeeze === 0) ? (
          <IconButton {...look} icon={icon} label={label} shortcut={shortcut} />
        ) : (
          <Button {...look} aria-keyshortcuts={shortcut}>
            {icon}
            {label}
          </Button>
        )
      }
    />
  )
}

export function ToolbarDropdown(props: DropdownProps) {
  return <Dropdown {...props} Button={Parts.Button} />
}

/** How much has to go so that the rest fits into the row. Translations differ too much in length for fixed widths. */
function useSqueeze(root: { readonly current: HTMLElement | null }): Pick<Row, 'squeeze' | 'hasMore' | 'fit'> {
  const [squeeze, setSqueeze] = useState(0)
  const [hasMore, setMore] = useState(false)
  /** The width that the row needed at each step when it was last there. */
  const needed = useRef<number[]>([])
  const fitNow = (): void => {
    const row = root.current
    const room = row?.querySelector('.ui-toolbar-room')
    if (!row || !room) return
    const folds = [...row.querySelectorAll<HTMLElement>('[data-folds]')].map(group => Number(group.dataset.folds))
    const last = 1 + Math.max(0, ...folds)
    setMore(folds.some(step => step < Math.max(1, squeeze)))
    // Nothing is out of reach, in the narrowest window too.
    row.toggleAttribute('data-wraps', squeeze > last)
    const isTooLong = row.scrollWidth > row.clientWidth
    needed.current[squeeze] = isTooLong ? row.scrollWidth : row.clientWidth - room.clientWidth
    if (isTooLong && squeeze <= last) setSqueeze(squeeze + 1)
    else if (squeeze > 0 && needed.current[squeeze - 1]! <= row.clientWidth) setSqueeze(squeeze - 1)
  }
  const latest = useRef(fitNow)
  const fit = useCallback(() => latest.current(), [])
  useLayoutEffect(() => {
    latest.current = fitNow
  })
  // One step after the other, before anything is painted.
  useLayoutEffect(fit, [fit, squeeze, hasMore])
  return { squeeze, hasMore, fit }
}

/** The toolbar around the panel would walk on with them. */
function keepArrows(event: KeyboardEvent): void {
  if (/^(?:Arrow|Home|End)/.test(event.key)) event.stopPropagation()
}
