import type { ServiceStrings } from './en'

/** European Portuguese, as the service speaks it. */
export const PT: ServiceStrings = {
  ktFolders: 'Pastas locais',
  ktFolderNew: 'Nova pasta local',
  ktFolderDefault: 'Pasta predefinida',
  ktFolderDelete: 'Eliminar pasta…',
  ktFolderDeleteConfirm: 'Eliminar esta pasta?\nOs ficheiros voltam para a pasta predefinida e não se perdem.',
  ktFolderMoveTo: 'Mover para a pasta',
  ktFolderFiles: 'Ficheiros da pasta',

  // About
  ktAboutWebApp: 'Aplicação web',
  ktAboutSupport: 'Suporte',
  ktAboutSupportPhone: 'Telefone de suporte',
  ktAboutCopyPhone: 'Copiar o número',
  ktAboutCopied: 'Copiado',
}
