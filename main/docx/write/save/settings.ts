// Settings that a save changes: protection, personal information, headers of even pages, the page's background.

import { W_NS, XML_DECLARATION } from '../../../office-graphics/package'
import type { DocumentProtection, PasswordHash, WriteProtection } from '../../model'
import { editChild, element, type Attributes } from '../../../office-graphics/markup'

/** Null takes what the document has away; undefined leaves it. */
export interface SettingsEdits {
  /** Six hexadecimal digits. A background that the settings do not switch on is not shown. */
  pageColor?: string
  protection?: DocumentProtection | null
  writeProtection?: WriteProtection | null
  /**
   * For this and the switches below, false takes the element out instead of writing one that says
   * false.
   */
  removePersonalInfo?: boolean
  evenAndOddHeaders?: boolean
  /** Whoever edits the document next has his changes tracked. */
  trackRevisions?: boolean
  /** Words are parted at the end of lines. */
  autoHyphenation?: boolean
}

/**
 * A bare root with the `w` namespace, from which `writeSettings` starts when the package has no
 * settings part.
 */
export const NEW_SETTINGS_XML = `${XML_DECLARATION}\n${element('w:settings', { 'xmlns:w': W_NS })}`

/**
 * The format fixes the order of these children, and `editChild` gets the list to find the place of
 * a new one. An entry out of order could make the part invalid. Names with a colon keep their
 * prefix, the others get `w:`, so `zoom` becomes `w:zoom` and `m:mathPr` stays.
 */
const SETTINGS_ORDER = [
  'writeProtection',
  'view',
  'zoom',
  'removePersonalInformation',
  'removeDateAndTime',
  'doNotDisplayPageBoundaries',
  'displayBackgroundShape',
  'printPostScriptOverText',
  'printFractionalCharacterWidth',
  'printFormsData',
  'embedTrueTypeFonts',
  'embedSystemFonts',
  'saveSubsetFonts',
  'saveFormsData',
  'mirrorMargins',
  'alignBordersAndEdges',
  'bordersDoNotSurroundHeader',
  'bordersDoNotSurroundFooter',
  'gutterAtTop',
  'hideSpellingErrors',
  'hideGrammaticalErrors',
  'activeWritingStyle',
  'proofState',
  'formsDesign',
  'attachedTemplate',
  'linkStyles',
  'stylePaneFormatFilter',
  'stylePaneSortMethod',
  'documentType',
  'mailMerge',
  'revisionView',
  'trackRevisions',
  'doNotTrackMoves',
  'doNotTrackFormatting',
  'documentProtection',
  'autoFormatOverride',
  'styleLockTheme',
  'styleLockQFSet',
  'defaultTabStop',
  'autoHyphenation',
  'consecutiveHyphenLimit',
  'hyphenationZone',
  'doNotHyphenateCaps',
  'showEnvelope',
  'summaryLength',
  'clickAndTypeStyle',
  'defaultTableStyle',
  'evenAndOddHeaders',
  'bookFoldRevPrinting',
  'bookFoldPrinting',
  'bookFoldPrintingSheets',
  'drawingGridHorizontalSpacing',
  'drawingGridVerticalSpacing',
  'displayHorizontalDrawingGridEvery',
  'displayVerticalDrawingGridEvery',
  'doNotUseMarginsForDrawingGridOrigin',
  'drawingGridHorizontalOrigin',
  'drawingGridVerticalOrigin',
  'doNotShadeFormData',
  'noPunctuationKerning',
  'characterSpacingControl',
  'printTwoOnOne',
  'strictFirstAndLastChars',
  'noLineBreaksAfter',
  'noLineBreaksBefore',
  'savePreviewPicture',
  'doNotValidateAgainstSchema',
  'saveInvalidXml',
  'ignoreMixedContent',
  'alwaysShowPlaceholderText',
  'doNotDemarcateInvalidXml',
  'saveXmlDataOnly',
  'useXSLTWhenSaving',
  'saveThroughXslt',
  'showXMLTags',
  'alwaysMergeEmptyNamespace',
  'updateFields',
  'hdrShapeDefaults',
  'footnotePr',
  'endnotePr',
  'compat',
  'docVars',
  'rsids',
  'm:mathPr',
  'attachedSchema',
  'themeFontLang',
  'clrSchemeMapping',
  'doNotIncludeSubdocsInStats',
  'doNotAutoCompressPictures',
  'forceUpgrade',
  'captions',
  'readModeInkLockDown',
  'smartTagType',
  'sl:schemaLibrary',
  'shapeDefaults',
  'doNotEmbedSmartTags',
  'decimalSymbol',
  'listSeparator',
].map(name => (name.includes(':') ? name : `w:${name}`))

/** Those that are there or not. */
const SWITCHES = {
  removePersonalInfo: 'w:removePersonalInformation',
  evenAndOddHeaders: 'w:evenAndOddHeaders',
  trackRevisions: 'w:trackRevisions',
  autoHyphenation: 'w:autoHyphenation',
} as const satisfies Partial<Record<keyof SettingsEdits, string>>
/**
 * `Object.keys` is typed as plain strings, hence the cast. A switch added to `SWITCHES` is picked
 * up by both functions below without further change.
 */
const SWITCH_NAMES = Object.keys(SWITCHES) as (keyof typeof SWITCHES)[]

/** Taking the page's colour away needs none. */
export function editsSettings(edits: SettingsEdits): boolean {
  // Null and false are requests too, as they take something away, so the test is against
  // undefined. `{ trackRevisions: false }` gives true, while `{ pageColor: '' }` alone gives
  // false.
  const asked = [edits.protection, edits.writeProtection, ...SWITCH_NAMES.map(name => edits[name])]
  return Boolean(edits.pageColor) || asked.some(value => value !== undefined)
}

export function applySettingsEdits(xml: string, edits: SettingsEdits): string {
  const { pageColor, protection, writeProtection } = edits
  let settings = xml
  const put = (name: string, written: string | undefined): void => {
    // Each call works on the result of the one before. Undefined as `written` removes the child,
    // and the order of the calls doesn't matter for the order in the part, which comes from the
    // list.
    settings = editChild(settings, SETTINGS_ORDER, name, () => written)
  }
  // An empty colour leaves this switch as it stands; only the background itself goes, in the main
  // part.
  if (pageColor) put('w:displayBackgroundShape', '<w:displayBackgroundShape/>')
  if (protection !== undefined) put('w:documentProtection', protection ? documentProtectionXml(protection) : undefined)
  // Three cases: undefined skips the line, null removes the element, and a record is written. A
  // record with nothing in it comes back as undefined and so removes it as well.
  if (writeProtection !== undefined) put('w:writeProtection', writeProtection ? writeProtectionXml(writeProtection) : undefined)
  // With `autoHyphenation` true this puts `<w:autoHyphenation/>`, with false it removes that
  // element, and with undefined it touches nothing.
  for (const name of SWITCH_NAMES) if (edits[name] !== undefined) put(SWITCHES[name], edits[name] ? `<${SWITCHES[name]}/>` : undefined)
  return settings
}

function documentProtectionXml(protection: DocumentProtection): string {
  const { edit, enforced } = protection
  // Protection that isn't enforced gets no enforcement attribute instead of a zero. Unlike write
  // protection, the element is written even when there is neither enforcement nor hash.
  return element('w:documentProtection', { 'w:edit': edit, 'w:enforcement': enforced ? '1' : undefined, ...hashAttributes(protection) })
}

/** A record that neither recommends nor demands anything writes nothing. */
function writeProtectionXml(protection: WriteProtection): string | undefined {
  const { recommended, hash } = protection
  // A hash alone is enough to keep the element, since it demands a password even where nothing is
  // recommended.
  if (!recommended && !hash) return undefined
  return element('w:writeProtection', { 'w:recommended': recommended ? '1' : undefined, ...hashAttributes(protection) })
}

/** The document's own hash, carried as it is. 14 stands for SHA-512. */
function hashAttributes({ hash, salt, spinCount = 100_000, algorithmSid = 14 }: PasswordHash): Attributes {
  // Without a hash the salt, the spin count and the defaults are all left out, so protection
  // without a password carries no trace of one. With only hash and salt given, the attributes say
  // 100000 rounds and algorithm 14.
  if (!hash) return {}
  return {
    'w:cryptProviderType': 'rsaAES',
    'w:cryptAlgorithmClass': 'hash',
    'w:cryptAlgorithmType': 'typeAny',
    'w:cryptAlgorithmSid': algorithmSid,
    'w:cryptSpinCount': spinCount,
    'w:hash': hash,
    'w:salt': salt,
  }
}
