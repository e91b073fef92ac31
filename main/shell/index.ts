export type { DocumentStart, EditorHost, EditorShell, ShellMenuItems } from './editor-host'
