// Which files the assistant can be given, by their extensions.

export const ATTACHABLE_PICTURES: readonly string[] = ['png', 'jpg', 'jpeg', 'gif', 'webp']
export const ATTACHABLE_TEXTS: readonly string[] =
  'txt md markdown csv tsv json yaml yml xml html htm log js ts tsx jsx py java c h cpp go rs rb sh sql css'.split(' ')
export const ATTACHABLE_DOCUMENTS: readonly string[] = 'doc docx pdf pptx ppt xlsx xlsm xls'.split(' ')
