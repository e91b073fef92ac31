import { isAbsolute, relative, sep } from 'node:path'

/** Strictly: the folder itself does not lie inside it. */
export function isPathInside(folder: string, path: string): boolean {
  const road = relative(folder, path)
  return road !== '' && road !== '..' && !road.startsWith(`..${sep}`) && !isAbsolute(road)
}
