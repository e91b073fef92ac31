// The home screen: the sidebar, and beside it the recent or starred files, the files of a local project, or a section's screen.
// It lives as long as the page; an editor's tab only hides it.

import { FileText, FolderOpen, Star } from 'lucide-react'
import { useState } from 'react'
import { useI18n, type ShellKey } from '../strings'
import { LatePart, TabList } from '../../ui'
import { SendFolderDialog } from '../cloud'
import { DeleteDialog } from './DeleteDialog'
import { FileArea } from './FileArea'
import { FileMenu } from './FileMenu'
import { isWordDocument } from './file-texts'
import { Greeting, anyQuestion } from './Greeting'
import { ProjectPanel } from './ProjectPanel'
import { QuickCards } from './QuickCards'
import { ScreenBoundary } from './ScreenBoundary'
import { FILTERS, SECTIONS, type TypeId } from './sections'
import { SelectionBar } from './SelectionBar'
import { Sidebar } from './Sidebar'
import type { FileList } from './use-file-list'
import { useHome } from './use-home'
import './home.css'

/**
 * What is shown follows from `useHome`: this component keeps only the greeting's question and
 * turns the rest into props. The content area has three cases that exclude each other: a section's
 * screen, the recent or starred list, and a local project. When `projectId` is set but `project`
 * has not been found, none of them is drawn and the column stays empty.
 */
export function Home() {
  const { t } = useI18n()
  // The function is handed over, not called, so React runs it for the first render only. The
  // greeting keeps its question however often the screen is drawn again.
  const [question] = useState(anyQuestion)
  const home = useHome()
  const { sectionId, projectId, project, filter, list, files, commands, selectedPaths, menu, deleting, sendingFolder } = home
  const isStarred = sectionId === 'starred'
  // `false` while nothing is selected, so that the `||` below falls back to the type filter; in a
  // project, which has no filter, the tools are then empty.
  const selectionBar = selectedPaths.length > 0 && (
    <SelectionBar
      count={selectedPaths.length}
      onRemove={projectId === undefined ? () => home.removeFromList(selectedPaths) : undefined}
      onCompare={selectedPaths.length === 2 && selectedPaths.every(isWordDocument) ? () => commands.compare(selectedPaths) : undefined}
      targets={home.otherProjects}
      onMove={targetId => {
        // Clearing the selection first does not lose the files: `selectedPaths` is this render's
        // constant, and the move still gets the same paths.
        home.selectNothing()
        home.move(selectedPaths, targetId)
      }}
      onDelete={() => home.setDeleting(selectedPaths)}
      onCancel={home.selectNothing}
    />
  )
  // An open project wins over the section, so no screen is looked up then. `recent` and `starred`
  // have no `screen` in their rows and also give undefined, which brings up the column with the
  // file list.
  const Screen = projectId === undefined ? SECTIONS.find(({ id }) => id === sectionId)?.screen : undefined
  // The boundary is keyed by the visit, because a new key mounts it afresh and so drops an earlier
  // failure along with the screen's own state. `FileMenu` is keyed by path for the same reason:
  // the menu of another file begins anew.
  return (
    <div className="home">
      <Sidebar currentId={projectId === undefined ? sectionId : undefined} counts={list.counts} onOpen={home.openSection}>
        <ProjectPanel
          projects={home.projects}
          selectedId={projectId}
          onSelect={home.openProject}
          onRefresh={home.refresh}
          onSend={home.setSendingFolder}
        />
      </Sidebar>
      <div className="home-content">
        <ScreenBoundary key={home.visitKey}>
          <LatePart>{Screen && <Screen openUuid={home.openUuid} />}</LatePart>
        </ScreenBoundary>
        <div className="home-column" hidden={Screen !== undefined}>
          {projectId === undefined && !Screen && (
            <>
              <Greeting question={question} />
              <section aria-label={t('secQuickStart')}>
                <QuickCards />
              </section>
              <FileArea
                {...files}
                title={t(isStarred ? 'secStarred' : 'secRecent')}
                total={list.total}
                tools={selectionBar || <TypeFilter selected={filter} onSelect={home.setFilter} />}
                empty={{ icon: isStarred ? Star : FileText, text: t(emptyText(list, filter, isStarred)) }}
                loadMore={list.hasMore ? list.loadMore : undefined}
              />
            </>
          )}
          {project && (
            <>
              <h1 className="home-heading">{t('secQuickStart')}</h1>
              <QuickCards projectId={projectId} />
              <FileArea
                {...files}
                title={t('ktFolderFiles')}
                total={files.entries?.length ?? 0}
                tools={selectionBar}
                empty={{ icon: FolderOpen, text: t('projEmptyHint', { command: t('ktFolderMoveTo') }) }}
              />
            </>
          )}
        </div>
      </div>
      {menu && (
        <FileMenu
          key={menu.entry.path}
          path={menu.entry.path}
          anchor={menu.anchor}
          at={menu.at}
          commands={commands}
          targets={home.otherProjects}
          offersRemoval={projectId === undefined && selectedPaths.length === 0}
          onSendToService={home.isLoggedIn ? () => commands.sendToService(menu.entry) : undefined}
          onRename={() => home.rename(menu.entry.path)}
          onMove={targetId => home.move([menu.entry.path], targetId)}
          onDelete={() => home.setDeleting([menu.entry.path])}
          onClose={home.closeMenu}
        />
      )}
      {sendingFolder && (
        <SendFolderDialog
          folder={sendingFolder}
          onClose={() => home.setSendingFolder(undefined)}
          onOpenProject={uuid => {
            // Clearing the folder unmounts the dialog, which would otherwise remain over the
            // section opened next.
            home.setSendingFolder(undefined)
            home.openSection('projects', uuid)
          }}
        />
      )}
      {deleting && (
        <DeleteDialog
          paths={deleting}
          onCancel={() => home.setDeleting(undefined)}
          onDelete={() => {
            // The dialog and the selection go before the work begins, without waiting for its
            // outcome. `deleting` still holds the paths in this closure, and a failure is told by
            // `commands`.
            home.setDeleting(undefined)
            home.selectNothing()
            commands.moveToTrash(deleting)
          }}
        />
      )}
    </div>
  )
}

/**
 * The tabs carry the ids of `FILTERS` in table order, so what `TabList` reports can go to
 * `onSelect` as it is. Labels are translated while drawing and follow the language.
 */
function TypeFilter({ selected, onSelect }: { selected: TypeId; onSelect: (id: TypeId) => void }) {
  const { t } = useI18n()
  const tabs = FILTERS.map(({ id, label }) => ({ id, label: t(label) }))
  return <TabList label={t('filterAria')} tabs={tabs} selected={selected} onSelect={onSelect} />
}

/** Only a filter that hides files may say so; a list without any file is simply empty. */
function emptyText({ totalAll }: FileList, filter: TypeId, isStarred: boolean): ShellKey {
  // With the filter `pdf`, no PDF and 12 files in all, the text is `emptyFiltered`; with 0 in all
  // it is `emptyRecent` or `emptyStarred`. Before the first answer `totalAll` is 0 too, which
  // gives the plain text.
  if (filter !== 'all' && totalAll > 0) return 'emptyFiltered'
  return isStarred ? 'emptyStarred' : 'emptyRecent'
}
