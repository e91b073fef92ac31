export {
  FIRST_LAYER,
  INK_MEDIA_PREFIX,
  anchoredInkRunXml,
  findInkRuns,
  injectInkRunsIntoParagraph,
  inkNameOf,
  stripInkRuns,
  type InkPlacement,
} from './ink-runs'
