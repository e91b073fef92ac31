export { hexLuminance, isNearWhite, isWhite } from './colors'
export { coveredShare, extractBackgroundPanels, extractFullBleedTiles, extractPageBackground, takeOut } from './page-backgrounds'
export { extractTextBackdrops } from './text-backdrops'
