// The home screen: the sidebar, and beside it the recent or starred files, the files of a local project, or a section's screen.
// It lives as long as the page; an editor's tab only hides it.

import { FileText, FolderOpen, Star } from 'lucide-react'
import { Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import type { RecentEntry } from '../../../main/shell/channels'
import { useI18n, type ShellKey } from '../strings'
import { TabList } from '../../ui'
import { useAccount } from '../account/account'
import { SendFolderDialog } from '../cloud'
import { withItem } from '../sets'
import { DeleteDialog } from './DeleteDialog'
import { FileArea } from './FileArea'
import { fileCommands } from './file-commands'
import { FileMenu } from './FileMenu'
import type { RowHandlers } from './FileRow'
import { Greeting, anyQuestion } from './Greeting'
import { ProjectPanel } from './ProjectPanel'
import { QuickCards } from './QuickCards'
import { ScreenBoundary } from './ScreenBoundary'
import { FILTERS, SECTIONS, type TypeId } from './sections'
import { SelectionBar } from './SelectionBar'
import { Sidebar } from './Sidebar'
import { useFileList, type FileList, type FileOrder } from './use-file-list'
import { useProjectFiles, useProjects } from './use-projects'
import './home.css'

const NOTHING: ReadonlySet<string> = new Set()

interface OpenMenu {
  entry: RecentEntry
  anchor: Element
  at?: { x: number; y: number }
}

export function Home() {
  const { t } = useI18n()
  const [sectionId, setSectionId] = useState('recent')
  const [projectId, setProjectId] = useState<string>()
  const [filter, setFilter] = useState<TypeId>('all')
  const [order, setOrder] = useState<FileOrder>('recent')
  const [selected, setSelected] = useState(NOTHING)
  const [menu, setMenu] = useState<OpenMenu>()
  const [renamingPath, setRenamingPath] = useState<string>()
  const [deleting, setDeleting] = useState<readonly string[]>()
  const [sendingFolder, setSendingFolder] = useState<{ id: string; name: string }>()
  const [visit, setVisit] = useState<{ number: number; openUuid?: string }>({ number: 0 })
  const { status } = useAccount()
  const [question] = useState(anyQuestion)
  const [version, setVersion] = useState(0)
  const refresh = useCallback(() => setVersion(known => known + 1), [])
  useEffect(() => {
    window.addEventListener('focus', refresh)
    const stopListening = ruVadaze.onFilesExamined(refresh)
    return () => {
      window.removeEventListener('focus', refresh)
      stopListening()
    }
  }, [refresh])

  const isStarred = sectionId === 'starred'
  const list = useFileList(isStarred ? 'starred' : 'recent', filter, order, version)
  const projects = useProjects(version)
  const projectFiles = useProjectFiles(projectId, version)
  const project = projects.find(({ id }) => id === projectId)
  const commands = useMemo(() => fileCommands(refresh, t), [refresh, t])

  /** Whatever else is shown next has nothing selected and no menu open. */
  const go = (change: () => void): void => {
    change()
    setSelected(NOTHING)
    setMenu(undefined)
  }
  const handlers = useMemo<RowHandlers>(
    () => ({
      open: commands.open,
      toggleStar: commands.toggleStar,
      select: (path, isSelected) => setSelected(known => withItem(known, path, isSelected)),
      openMenu: (entry, anchor, at) => setMenu(known => (known?.entry.path === entry.path && !at ? undefined : { entry, anchor, at })),
      startRename: setRenamingPath,
      remove: path => setDeleting([path]),
      endRename: (entry, base) => {
        setRenamingPath(undefined)
        if (base !== undefined) commands.rename(entry, base)
      },
    }),
    [commands],
  )
  const removeFromList = (paths: readonly string[]): void => {
    setSelected(NOTHING)
    commands.removeFromList(paths)
  }
  const move = (paths: readonly string[], targetId: string): void => {
    projectFiles.drop(paths)
    commands.move(paths, targetId)
  }

  const newestFirst = projectId === undefined ? list.entries : projectFiles.entries
  const entries = order === 'oldest' ? newestFirst?.toReversed() : newestFirst
  const selectedPaths = (entries ?? []).map(entry => entry.path).filter(path => selected.has(path))
  const otherProjects = projects.filter(({ id }) => id !== projectId)
  const moveSelected = (targetId: string): void => {
    setSelected(NOTHING)
    move(selectedPaths, targetId)
  }
  const selectionBar = selectedPaths.length > 0 && (
    <SelectionBar
      count={selectedPaths.length}
      onRemove={projectId === undefined ? () => removeFromList(selectedPaths) : undefined}
      targets={otherProjects}
      onMove={moveSelected}
      onDelete={() => setDeleting(selectedPaths)}
      onCancel={() => setSelected(NOTHING)}
    />
  )
  const files = {
    entries,
    selected,
    onSelectAll: (isSelected: boolean) => setSelected(isSelected ? new Set(entries?.map(entry => entry.path)) : NOTHING),
    order,
    onOrder: setOrder,
    renamingPath,
    menuPath: menu?.entry.path,
    handlers,
  }

  /** A section begins anew, also when it is on show. */
  const openSection = (id: string, openUuid?: string): void =>
    go(() => {
      setSectionId(id)
      setProjectId(undefined)
      setVisit(({ number }) => ({ number: number + 1, openUuid }))
    })
  const Screen = projectId === undefined ? SECTIONS.find(({ id }) => id === sectionId)?.screen : undefined
  return (
    <div className="home">
      <Sidebar currentId={projectId === undefined ? sectionId : undefined} counts={list.counts} onOpen={openSection}>
        <ProjectPanel
          projects={projects}
          selectedId={projectId}
          onSelect={id => go(() => setProjectId(id))}
          onRefresh={refresh}
          onSend={setSendingFolder}
        />
      </Sidebar>
      <div className="home-content">
        {/* Nothing of one account is left for the next. */}
        <ScreenBoundary key={`${status.user?.id ?? ''} ${visit.number}`}>
          <Suspense>{Screen && <Screen openUuid={visit.openUuid} />}</Suspense>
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
                tools={selectionBar || <TypeFilter selected={filter} onSelect={id => go(() => setFilter(id))} />}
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
                total={entries?.length ?? 0}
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
          targets={otherProjects}
          offersRemoval={projectId === undefined && selectedPaths.length === 0}
          onSendToService={status.loggedIn ? () => commands.sendToService(menu.entry) : undefined}
          onRename={() => setRenamingPath(menu.entry.path)}
          onMove={targetId => move([menu.entry.path], targetId)}
          onDelete={() => setDeleting([menu.entry.path])}
          onClose={() => setMenu(undefined)}
        />
      )}
      {sendingFolder && (
        <SendFolderDialog
          folder={sendingFolder}
          onClose={() => setSendingFolder(undefined)}
          onOpenProject={uuid => {
            setSendingFolder(undefined)
            openSection('projects', uuid)
          }}
        />
      )}
      {deleting && (
        <DeleteDialog
          paths={deleting}
          onCancel={() => setDeleting(undefined)}
          onDelete={() => {
            setDeleting(undefined)
            setSelected(NOTHING)
            commands.moveToTrash(deleting)
          }}
        />
      )}
    </div>
  )
}

function TypeFilter({ selected, onSelect }: { selected: TypeId; onSelect: (id: TypeId) => void }) {
  const { t } = useI18n()
  const tabs = FILTERS.map(({ id, label }) => ({ id, label: t(label) }))
  return <TabList label={t('filterAria')} tabs={tabs} selected={selected} onSelect={onSelect} />
}

/** Only a filter that hides files may say so; a list without any file is simply empty. */
function emptyText({ totalAll }: FileList, filter: TypeId, isStarred: boolean): ShellKey {
  if (filter !== 'all' && totalAll > 0) return 'emptyFiltered'
  return isStarred ? 'emptyStarred' : 'emptyRecent'
}
