// What the legal service takes in one request. More than that it would refuse, so neither the pages nor the main process send it.

/** Texts are counted in UTF-16 units, as pages count them. */
export const KESTRO_INPUT_MAX = {
  counterpartyQuery: 200,
  projectQuery: 300,
  libraryQuery: 300,
  /** Hits of one search. */
  libraryLimit: 20,
  documentId: 36,
  documentSearch: 200,
  draftingInstructions: 60_000,
  /** A tax or registration number. */
  counterpartyId: 20,
  /** Also the title and description of a Word template, and the title of a report. */
  documentName: 300,
  playbookSide: 120,
  ruleId: 64,
  /** Rules to skip in one review. */
  ruleIds: 60,
  /** A longer report is refused, never cut. */
  reportHtml: 120_000,
  registryQueryMin: 2,
  registryQuery: 200,
  registrySearch: 200,
  registryTaxId: 20,
  registryRegNumber: 20,
  registryName: 500,
  registryPersonName: 100,
  registryPageLimit: 100,
  /** Checks of one run. */
  registryCodes: 40,
  registryCode: 48,
  registryComment: 1000,
  registrySectionId: 40,
  /** The service numbers these rows by 32 bits with a sign. */
  registryOffset: 2_147_483_647,
  certidaoBytes: 50 * 1024 * 1024,
  workToken: 64,
  /** The longest path that Windows accepts. */
  localPath: 32_767,
} as const
