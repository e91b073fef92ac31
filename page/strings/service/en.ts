// Texts around the legal service. English defines the keys; Russian and Portuguese hold them all, other languages show English.

export const EN = {
  // Local folders
  ktFolders: 'Local folders',
  ktFolderNew: 'New local folder',
  ktFolderDefault: 'Default folder',
  ktFolderDelete: 'Delete folder…',
  /** The first line is the dialog's title. */
  ktFolderDeleteConfirm: "Delete this folder?\nIts files will return to the Default folder and won't be lost.",
  ktFolderMoveTo: 'Move to folder',
  ktFolderFiles: 'Folder files',

  // About
  ktAboutWebApp: 'Web app',
  ktAboutSupport: 'Support',
  ktAboutSupportPhone: 'Support phone',
  ktAboutCopyPhone: 'Copy the number',
  ktAboutCopied: 'Copied',
}

export type ServiceKey = keyof typeof EN
export type ServiceStrings = Record<ServiceKey, string>
