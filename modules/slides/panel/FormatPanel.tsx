// Everything about what is selected; about the slide when nothing is.

import { Layers } from 'lucide-react'
import { useEffect } from 'react'
import { useStrings } from '../../../page/strings'
import { IconButton, MenuButton, PanelGroup } from '../../../page/ui'
import { CommandIcon, CommandItem, SidePanel, useStore } from '../../editor'
import { fillSelected } from '../editing/fills'
import { hasText, type FoundNode } from '../deck/nodes'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesCommands } from '../commands/commands'
import type { SlidesDesk } from '../desk/desk'
import { ChartGroups } from './ChartGroups'
import { EffectsGroup, isDrawn } from './EffectsGroup'
import { LinkGroup, PictureGroup } from './ElementGroups'
import { FillFields } from './FillFields'
import { OutlineGroup } from './OutlineGroup'
import { PanelTitle } from './PanelTitle'
import { PlaceGroup } from './PlaceGroup'
import { SlideGroups } from './SlideGroups'
import { TableGroup } from './TableGroup'
import { ParagraphGroup, TextGroup } from './TextGroup'
import './format-panel.css'

export interface FormatPanelProps {
  desk: SlidesDesk
  commands: SlidesCommands
  onClose: () => void
}

/**
 * Keys into the commands, in the order in which the icons appear.
 */
const ARRANGING = ['left-edges', 'middles', 'right-edges', 'tops', 'centres', 'bottoms', 'spread-across', 'spread-down'] as const
const ORDERING = ['to-front', 'forward', 'backward', 'to-back'] as const

export function FormatPanel({ desk, commands, onClose }: FormatPanelProps) {
  const t = useStrings(SLIDES_STRINGS)
  const selection = useStore(desk.format, snapshot => snapshot.selection)
  // There may be no slide on show. The panel then takes the same way as with an empty selection,
  // since the groups for elements need its measures.
  const { slide } = desk.editor.shown ?? {}
  const [first] = selection
  // The editor's parts are present only while layouts are being edited; the fill fields go by the
  // same sign to disable pictures.
  const isOnLayouts = useStore(desk.editor.store, ({ parts }) => parts !== undefined)
  const { view } = desk
  const askedField = useStore(view, snapshot => snapshot.askedField)
  // It has the keyboard by now, and gets it only when it is asked for again.
  useEffect(() => {
    // LinkGroup takes the focus in a layout effect, and React runs those before this one. Clearing
    // the request any earlier would close the field before it could be focused. Asking for the
    // same field later is a change in the store again.
    if (askedField) view.change({ askedField: undefined })
  }, [view, askedField])
  // The host refuses to change the rest on an element inside of a group.
  const isOnSlide = !isOnLayouts && selection.some(({ group }) => !group)
  // Charts and tables have groups of their own only when they are selected alone, on a slide and
  // outside of a group.
  const single = isOnSlide && selection.length === 1 ? first : undefined
  // Without a selection, layouts get a hint and slides their own settings. With one, each group
  // has its own condition: on layouts, fill, outline and place remain while text, paragraphs,
  // effects and links fall away. LinkGroup is also given an element inside of a group, because its
  // words may be open for editing, and decides by itself whether to show anything.
  return (
    <SidePanel label={t('format')} head={<PanelTitle desk={desk} selection={selection} isOnLayouts={isOnLayouts} />} onClose={onClose}>
      {!first || !slide ? (
        isOnLayouts ? (
          <p className="format-hint">{t('selectOnLayout')}</p>
        ) : (
          <SlideGroups desk={desk} />
        )
      ) : (
        <>
          <div className="format-arranging">
            {ARRANGING.map(name => (
              <CommandIcon key={name} command={commands[name]} />
            ))}
            <MenuButton align="end" button={<IconButton size="small" icon={<Layers />} label={t('order')} />}>
              {ORDERING.map(name => (
                <CommandItem key={name} command={commands[name]} />
              ))}
            </MenuButton>
            <CommandIcon command={commands[first.node.type === 'group' ? 'ungroup' : 'group']} />
          </div>
          {single?.node.type === 'chart' && <ChartGroups desk={desk} node={single.node} />}
          {single?.node.type === 'table' && <TableGroup desk={desk} />}
          {selection.length === 1 && first.node.type === 'picture' && !first.group && (
            <PictureGroup desk={desk} node={first.node} isOnLayouts={isOnLayouts} />
          )}
          {selection.some(({ node }) => hasText(node)) && <FillGroup desk={desk} selection={selection} />}
          {selection.some(({ node }) => isDrawn(node)) && <OutlineGroup desk={desk} selection={selection} />}
          {selection.some(({ node }) => hasText(node)) && (
            <>
              {isOnSlide && <TextGroup desk={desk} selection={selection} slide={slide} />}
              {!isOnLayouts && <ParagraphGroup desk={desk} commands={commands} />}
            </>
          )}
          <PlaceGroup desk={desk} selection={selection} slide={slide} commands={commands} />
          {isOnSlide && selection.some(({ node }) => isDrawn(node)) && <EffectsGroup desk={desk} selection={selection} slide={slide} />}
          {selection.length === 1 && !isOnLayouts && <LinkGroup desk={desk} found={first} />}
        </>
      )}
    </SidePanel>
  )
}

interface GroupProps {
  desk: SlidesDesk
  selection: readonly FoundNode[]
}

function FillGroup({ desk, selection }: GroupProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Elements that cannot hold text are left out, so they don't make the fills of the others count
  // as different.
  const fills = selection.flatMap(({ node }) => (hasText(node) ? [node.fill] : []))
  // Fills are objects made anew for each node, so they are compared by their JSON and not by
  // identity. If one differs, the fields get undefined and show no kind as chosen.
  const isSame = fills.every(fill => JSON.stringify(fill) === JSON.stringify(fills[0]))
  return (
    <PanelGroup title={t('fill')}>
      <FillFields
        desk={desk}
        label={t('fill')}
        none={t('none')}
        fill={isSame ? fills[0] : undefined}
        hasOpacity
        onPick={choice => void fillSelected(desk.editor, choice)}
      />
    </PanelGroup>
  )
}
