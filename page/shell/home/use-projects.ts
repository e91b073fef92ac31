// The local projects and the files of the chosen one, asked for again whenever `version` changes.

import { useCallback, useEffect, useState } from 'react'
import type { ProjectSummary } from '../../../main/projects/channels'
import type { RecentEntry } from '../../../main/shell/channels'

const NONE: readonly never[] = []

export function useProjects(version: number): readonly ProjectSummary[] {
  const [projects, setProjects] = useState<readonly ProjectSummary[]>(NONE)
  useLatest(version, () => ruVadazeProject.listProjects(), setProjects)
  return projects
}

export interface ProjectFiles {
  /** Nothing until the first answer. */
  entries?: readonly RecentEntry[]
  /** Takes files off the list before the next answer does. */
  drop: (paths: readonly string[]) => void
}

export function useProjectFiles(projectId: string | undefined, version: number): ProjectFiles {
  const [loaded, setLoaded] = useState<{ of: string; entries: readonly RecentEntry[] }>()
  useLatest(`${projectId} ${version}`, () => listFiles(projectId), setLoaded)
  const drop = useCallback((paths: readonly string[]) => {
    setLoaded(known => known && { ...known, entries: known.entries.filter(entry => !paths.includes(entry.path)) })
  }, [])
  return { entries: loaded?.of === projectId ? loaded?.entries : undefined, drop }
}

async function listFiles(projectId: string | undefined): Promise<{ of: string; entries: readonly RecentEntry[] } | undefined> {
  if (projectId === undefined) return undefined
  const entries = await ruVadaze.statPaths(await ruVadazeProject.listFiles(projectId))
  return { of: projectId, entries: entries.toSorted((a, b) => b.mtimeMs - a.mtimeMs) }
}

/** An answer that comes after a later question is dropped; a failed question leaves what is shown. */
function useLatest<Answer>(question: unknown, ask: () => Promise<Answer>, answer: (value: Answer) => void): void {
  useEffect(() => {
    let isLatest = true
    ask().then(
      value => isLatest && answer(value),
      (error: unknown) => console.error('The local projects could not be read.', error),
    )
    return () => {
      isLatest = false
    }
    // Only a new question asks again; the functions are new with every rendering.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [question])
}
