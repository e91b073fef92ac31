import type { AppWindow, PageOptions, Runtime } from '../../runtime/types'

/** One in which the user works on documents. */
export function openProgramWindow({ program, windows }: Runtime, title: string, page: PageOptions): Promise<AppWindow> {
  return windows.open({ title, ...program.windowSize, minWidth: 980, minHeight: 600, icon: 'icons/program.svg', page, awaitsFocus: true })
}
