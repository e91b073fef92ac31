// The pages as small pictures: beside the document, or spread over the window. They are selected, moved, turned and taken away here.

import { Ellipsis, LayoutGrid, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, IconButton, Menu, MenuButton, MenuLine, ThumbnailList } from '../../../page/ui'
import { CommandIcon, CommandItem, useStore } from '../../editor'
import { ChangedPicture } from '../in-place/ChangedPicture'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from '../commands/commands'
import type { PdfDesk } from '../desk/desk'
import { StaticDrawings } from '../drawings/StaticDrawings'
import { PageCanvas } from '../column/PageCanvas'
import { PageMarks } from '../column/PageMarks'
import { useWantedPages } from '../desk/wanted-pages'
import { arrange } from '../desk/page-operations'

/**
 * Widths for which the page pictures are drawn. They decide the scale, such as 130 / 600 for a
 * page 600 wide in the list; the frame gets just its proportions from the code below.
 */
const THUMBNAIL_PX = { list: 130, grid: 176 }

interface PagesPanelProps {
  desk: PdfDesk
  commands: PdfCommands
}

/**
 * Pages are known here by their number in the file, which stays the same when they are moved, and
 * their place in the list gives the number the user reads. Selecting writes to the view, moving
 * goes through `arrange`, and the other changes are left to the commands, which the header, the
 * menu and the keys share.
 */
export function PagesPanel({ desk, commands }: PagesPanelProps) {
  const t = useStrings(PDF_STRINGS)
  const { pdf, view } = desk
  const pages = useWantedPages(desk)
  const { page, pickedPages, isGrid } = useStore(view, state => ({
    page: state.page,
    pickedPages: state.pickedPages,
    isGrid: state.isGrid,
  }))
  // Undefined while the menu is closed. The anchor is the element it was opened on.
  const [menu, setMenu] = useState<{ at: { x: number; y: number }; anchor: Element }>()
  const current = String(page)
  // Picked pages count only while the current page is one of them. If 2 and 3 are picked and
  // reading has gone on to page 5, the list shows 5 alone as selected.
  const selected = pickedPages.includes(page) ? pickedPages.map(String) : [current]
  const widthPx = THUMBNAIL_PX[isGrid ? 'grid' : 'list']
  // The page is read from the snapshot when this runs, not from the last render, so a selection
  // made just before is the one that is gone to.
  const readOn = (): void => view.change({ isGrid: false, goal: { page: view.snapshot.page } })
  return (
    <nav className="pdf-left" data-region="left" data-grid={isGrid ? '' : undefined} aria-label={t('pages')}>
      <header>
        <h2>{t('pages')}</h2>
        {isGrid && <span>{t('pagesSelected', { count: selected.length, total: pages.length })}</span>}
        <span className="pdf-room" />
        {isGrid && !pdf.isProtected && (
          <>
            <CommandIcon command={commands['turn-left']} />
            <CommandIcon command={commands['turn-right']} />
            <CommandIcon command={commands['delete-pages']} />
            <MenuButton
              button={
                <Button look="quiet" size="small">
                  <Plus aria-hidden />
                  {t('insert')}
                </Button>
              }
            >
              <CommandItem command={commands['insert-blank']} />
              <CommandItem command={commands['insert-file']} />
            </MenuButton>
            <CommandIcon command={commands.extract} />
          </>
        )}
        <IconButton
          size="small"
          icon={<LayoutGrid />}
          label={t('spreadPages')}
          aria-pressed={isGrid}
          onClick={() => (isGrid ? readOn() : view.change({ isGrid: true }))}
        />
        {!pdf.isProtected && (
          <MenuButton align="end" button={<IconButton size="small" icon={<Ellipsis />} label={t('more')} />}>
            <CommandItem command={commands['page-size']} />
            <CommandItem command={commands.merge} />
            <CommandItem command={commands.split} />
            <CommandItem command={commands.sheets} />
            <CommandItem command={commands.tiles} />
          </MenuButton>
        )}
        <IconButton size="small" icon={<X />} label={t('close')} onClick={() => view.change({ left: undefined, isGrid: false })} />
      </header>
      <ThumbnailList
        label={t('pages')}
        items={pages}
        keyOf={wanted => String(wanted.page)}
        nameOf={(_, index) => t('page', { number: index + 1 })}
        selected={selected}
        current={current}
        isGrid={isGrid}
        onSelect={(keys, key) => view.change({ pickedPages: keys.map(Number), page: Number(key), goal: { page: Number(key) } })}
        onOpen={readOn}
        onMove={inNewOrder => {
          // The list knows nothing but keys, so it is given the keys in their present order and
          // answers with them rearranged.
          const order = inNewOrder(pages.map(wanted => String(wanted.page)))
          // Each key is led back to its own object in `pages`, so the turns of a page move along
          // with it. The assertion holds as long as the list gives back only keys it was given.
          const next = order.map(key => pages.find(wanted => String(wanted.page) === key)!)
          // Comparing by identity is enough because `next` holds the very objects of `pages`. A
          // page dropped where it was leaves every place equal, and no change is made.
          if (next.some((wanted, place) => wanted !== pages[place])) arrange(desk, next)
        }}
        {...(!pdf.isProtected && {
          // The page that is selected comes into view beside it, and menus close when something scrolls.
          onMenu: (at, anchor) => void requestAnimationFrame(() => requestAnimationFrame(() => setMenu({ at, anchor }))),
        })}
        onKeyDown={({ key, ctrlKey, metaKey }) => {
          // Keys held with Ctrl or Cmd are left alone after this line, so that Ctrl+R still
          // reloads. A capital R, typed with Shift, turns the other way.
          if (key === 'Delete') commands['delete-pages'].run()
          else if (ctrlKey || metaKey) return
          else if (key === 'r') commands['turn-right'].run()
          else if (key === 'R') commands['turn-left'].run()
        }}
      >
        {(wanted, { index, isNear }) => {
          // Shapes are looked up by the page's number in the file, not by `index`, which is its
          // place in the list. The frame takes its proportions from them even while the page is
          // far away and its picture is not drawn, so the layout does not depend on the drawing.
          const { width, height } = pdf.pages[wanted.page]!
          // An odd number of quarter turns swaps the sides. A page of 600 by 800 turned once gets
          // a frame of 800 to 600; the picture inside is 75 % as wide as the frame, keeps 600 to
          // 800, and fills the frame once it is rotated.
          const isTurned = wanted.turns % 2 === 1
          return (
            <div className="pdf-thumbnail">
              <div className="ui-thumbnail" style={{ aspectRatio: isTurned ? `${height} / ${width}` : `${width} / ${height}` }}>
                <div
                  className="pdf-turned"
                  style={{
                    rotate: `${wanted.turns * 90}deg`,
                    width: isTurned ? `${(width / height) * 100}%` : '100%',
                    aspectRatio: `${width} / ${height}`,
                  }}
                >
                  {isNear && (
                    <>
                      <PageCanvas desk={desk} page={wanted.page} scale={widthPx / width} urgency={2} />
                      <ChangedPicture desk={desk} index={wanted.page} scale={widthPx / width} />
                      <PageMarks desk={desk} index={wanted.page} />
                      <StaticDrawings desk={desk} index={wanted.page} />
                    </>
                  )}
                </div>
              </div>
              {index + 1}
            </div>
          )
        }}
      </ThumbnailList>
      {menu && (
        <Menu at={menu.at} anchor={menu.anchor} onClose={() => setMenu(undefined)}>
          <CommandItem command={commands['turn-left']} />
          <CommandItem command={commands['turn-right']} />
          <CommandItem command={commands['delete-pages']} />
          <MenuLine />
          <CommandItem command={commands['insert-blank']} />
          <CommandItem command={commands['insert-file']} />
          <CommandItem command={commands['replace-pages']} />
          <MenuLine />
          <CommandItem command={commands.extract} />
          <CommandItem command={commands['export-pictures']} />
          <CommandItem command={commands.crop} />
        </Menu>
      )}
    </nav>
  )
}
