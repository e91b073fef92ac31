// The page's colours follow the system unless the user chose light or dark.

import type { Theme } from '../../main/shell/channels'

export function applyTheme(theme: Theme): void {
  if (theme === 'system') delete document.documentElement.dataset.theme
  else document.documentElement.dataset.theme = theme
}
