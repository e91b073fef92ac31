// What the home screen shows, and what is chosen there.

import { useCallback, useEffect, useMemo, useState } from 'react'
import type { RecentEntry } from '../../../main/shell/channels'
import { useAccount } from '../account/account'
import { whenDocumentsChange } from '../cloud'
import { withItem } from '../sets'
import { useI18n } from '../strings'
import { fileCommands } from './file-commands'
import type { RowHandlers } from './FileRow'
import type { RefusedName } from './FileTable'
import type { TypeId } from './sections'
import { useFileList, type FileOrder } from './use-file-list'
import { useProjectFiles, useProjects } from './use-projects'

/**
 * Keeps the choices made on the home screen (section, project, filter, order, selection, menu,
 * dialogs) and joins them with the lists loaded for them. A change of section, project or filter
 * goes through `go`, which clears the selection and the menu with it. The list hooks also take
 * `version`, a counter that `useVersion` raises when files may have changed, so the same question
 * is asked again. The view gets it all back as one object, where `files` holds what the table
 * needs.
 */
const NOTHING: ReadonlySet<string> = new Set()

interface OpenMenu {
  entry: RecentEntry
  anchor: Element
  at?: { x: number; y: number }
}

export function useHome() {
  const { t } = useI18n()
  const [sectionId, setSectionId] = useState('recent')
  const [projectId, setProjectId] = useState<string>()
  const [filter, setFilter] = useState<TypeId>('all')
  const [order, setOrder] = useState<FileOrder>('recent')
  const [selected, setSelected] = useState(NOTHING)
  const [menu, setMenu] = useState<OpenMenu>()
  const [renamingPath, setRenamingPath] = useState<string>()
  const [refusedName, setRefusedName] = useState<RefusedName>()
  const [deleting, setDeleting] = useState<readonly string[]>()
  const [sendingFolder, setSendingFolder] = useState<{ id: string; name: string }>()
  const [visit, setVisit] = useState<{ number: number; openUuid?: string }>({ number: 0 })
  const { status } = useAccount()
  const { version, refresh } = useVersion()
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
      // The updater form reads the newest selection, so the memo needs no `selected` and the
      // handlers stay the same object while rows are being ticked.
      select: (path, isSelected) => setSelected(known => withItem(known, path, isSelected)),
      // Without a point, asking again for the entry whose menu is open closes it, so a button
      // works as a toggle. With a point the menu opens there even if it was open for that entry.
      openMenu: (entry, anchor, at) => setMenu(known => (known?.entry.path === entry.path && !at ? undefined : { entry, anchor, at })),
      startRename: setRenamingPath,
      remove: setDeleting,
      // An undefined `base` means that the renaming was given up. Otherwise a refused name is kept
      // as it was typed, under the path of its row.
      endRename: (entry, base) => {
        setRenamingPath(undefined)
        setRefusedName(undefined)
        if (base === undefined) return
        void commands.rename(entry, base).then(isDone => !isDone && setRefusedName({ path: entry.path, typed: base }))
      },
    }),
    [commands],
  )
  const removeFromList = (paths: readonly string[]): void => {
    setSelected(NOTHING)
    commands.removeFromList(paths)
  }
  const move = (paths: readonly string[], targetId: string): void => {
    // The files leave the shown list at once, ahead of the next answer. With no project loaded,
    // `drop` changes nothing.
    projectFiles.drop(paths)
    commands.move(paths, targetId)
  }

  const newestFirst = projectId === undefined ? list.entries : projectFiles.entries
  // `toReversed` makes a copy, which matters because the array belongs to the state of a hook:
  // reversing it in place would flip it again with each rendering.
  const entries = order === 'oldest' ? newestFirst?.toReversed() : newestFirst
  // Follows the order on screen and leaves out selected paths that are no longer listed: entries
  // a, b, c with c, a and x selected give a, c.
  const selectedPaths = (entries ?? []).map(entry => entry.path).filter(path => selected.has(path))
  const otherProjects = projects.filter(({ id }) => id !== projectId)
  const files = {
    entries,
    selected,
    onSelectAll: (isSelected: boolean) => setSelected(isSelected ? new Set(entries?.map(entry => entry.path)) : NOTHING),
    order,
    onOrder: setOrder,
    renamingPath,
    refusedName,
    menuPath: menu?.entry.path,
    handlers,
  }

  /** A section begins anew, also when it is on show. */
  const openSection = (id: string, openUuid?: string): void =>
    go(() => {
      setSectionId(id)
      setProjectId(undefined)
      // The higher number changes `visitKey`, say from "7 0" to "7 1", even if the section stays
      // the same. An `openUuid` of an earlier visit is replaced too, by undefined if none is
      // given.
      setVisit(({ number }) => ({ number: number + 1, openUuid }))
    })
  return {
    isLoggedIn: status.loggedIn,
    /** Nothing of one account is left for the next. */
    visitKey: `${status.user?.id ?? ''} ${visit.number}`,
    openUuid: visit.openUuid,
    sectionId,
    openSection,
    projects,
    project,
    otherProjects,
    openProject: (id: string | undefined) => go(() => setProjectId(id)),
    projectId,
    filter,
    setFilter: (id: TypeId) => go(() => setFilter(id)),
    list,
    files,
    commands,
    refresh,
    selectedPaths,
    selectNothing: () => setSelected(NOTHING),
    removeFromList,
    move,
    rename: setRenamingPath,
    menu,
    closeMenu: () => setMenu(undefined),
    deleting,
    setDeleting,
    sendingFolder,
    setSendingFolder,
  }
}

/** Another one whenever lists of files may tell more. */
function useVersion(): { version: number; refresh: () => void } {
  const [version, setVersion] = useState(0)
  // Has to keep its identity: the effect below and the memo of the commands depend on it, and a
  // new function would subscribe anew with each rendering.
  const refresh = useCallback(() => setVersion(known => known + 1), [])
  useEffect(() => {
    window.addEventListener('focus', refresh)
    // A copy of a document of the service says which version it holds: another one when it was sent.
    const endings = [ruVadaze.onFilesExamined(refresh), whenDocumentsChange(refresh)]
    return () => {
      window.removeEventListener('focus', refresh)
      for (const end of endings) end()
    }
  }, [refresh])
  return { version, refresh }
}
