// Everything that is adjusted while looking at it, from small to large: the selection, the styles, the document.

import { useEffect, useRef } from 'react'
import { useStrings } from '../../../page/strings'
import { PanelGroup, TabList } from '../../../page/ui'
import { SidePanel, useStore } from '../../editor'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import type { FormatTab } from '../desk/view-state'
import type { FormatGroup, GroupProps } from './group'
import { FORMAT_GROUPS } from './groups'
import './format-panel.css'

/**
 * Shows the groups of the chosen tab in a side panel, and brings a group into view when another
 * part of the desk asks for it. The view store holds the tab, the request and the list of open
 * groups; both components read it and write their changes back. Group wraps the fields of one
 * entry of FORMAT_GROUPS and decides whether they are shown, open and usable.
 */
const TABS: readonly FormatTab[] = ['selection', 'styles', 'document']

export function FormatPanel({ desk }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { view } = desk
  const { formatTab, askedGroup } = useStore(view, snapshot => snapshot)
  const groups = useRef<HTMLDivElement>(null)
  // In newer browsers scrolling answers a promise, which React would call when the panel goes.
  useEffect(() => {
    // The scrolling is done on the parent that SidePanel puts around this div, so a new tab starts
    // at its top.
    groups.current?.parentElement?.scrollTo(0, 0)
  }, [formatTab])
  // Must stay after the effect above: effects run in order, so when tab and request change
  // together, the group is scrolled to after the jump to the top.
  useEffect(() => {
    if (!askedGroup) return
    // Matches the data-group that Group sets. A group that is not rendered gives null, and the
    // request is dropped all the same.
    const group = groups.current?.querySelector<HTMLElement>(`[data-group="${askedGroup.id}"]`)
    group?.scrollIntoView({ block: 'nearest' })
    if (askedGroup.takesKeys) group?.querySelector<HTMLElement>('input, [role="combobox"], .panel-field button')?.focus()
    // Else it would take the keyboard again when the panel is next opened.
    view.change({ askedGroup: undefined })
  }, [view, askedGroup])
  return (
    <SidePanel
      label={t('format')}
      head={
        <TabList
          label={t('format')}
          tabs={TABS.map(id => ({ id, label: t(id) }))}
          selected={formatTab}
          onSelect={tab => view.change({ formatTab: tab })}
        />
      }
      onClose={() => view.change({ side: undefined })}
    >
      <div ref={groups}>
        {FORMAT_GROUPS[formatTab].map(group => (
          <Group key={group.id} group={group} desk={desk} canClose={formatTab === 'document'} />
        ))}
      </div>
    </SidePanel>
  )
}

function Group({ group, desk, canClose }: { group: FormatGroup; desk: DocsDesk; canClose: boolean }) {
  const t = useStrings(DOCS_STRINGS)
  const { id, title, isShown, isAlwaysUsable = false, State, Fields } = group
  const { editor, view } = desk
  const isThere = useStore(editor, () => isShown?.(desk) ?? true)
  const canEdit = useStore(desk.format, now => now.canEdit)
  const openGroups = useStore(view, snapshot => snapshot.openGroups)
  // Groups can be closed in the document tab alone; elsewhere they are open whatever the list
  // says.
  const isOpen = !canClose || openGroups.includes(id)
  const toggle = (): void => view.change({ openGroups: isOpen ? openGroups.filter(other => other !== id) : [...openGroups, id] })
  // Stays below the hooks, since React needs the same hooks in every render.
  if (!isThere) return null
  // A disabled fieldset disables all form controls inside it, so the groups need not check canEdit
  // for them.
  const fields = (
    <fieldset className="format-fields" disabled={!canEdit && !isAlwaysUsable}>
      <Fields desk={desk} />
    </fieldset>
  )
  return (
    <div data-group={id}>
      {title === undefined ? (
        fields
      ) : (
        <PanelGroup
          title={t(title)}
          aside={!isOpen && State && <State desk={desk} />}
          isOpen={isOpen}
          onToggle={canClose ? toggle : undefined}
        >
          {fields}
        </PanelGroup>
      )}
    </div>
  )
}
