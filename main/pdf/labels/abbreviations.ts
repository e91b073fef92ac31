// Points that end no sentence and no label: those of titles, of references and of initials.

/** They stand before what they belong to, in letters and papers of all languages that a user's documents may have. */
const WORDS = [
  // Portuguese.
  'Ac|Arq|Av|Cfr?|Conf|D[.ªa]|Dec|Des|Docs?|Dras?|Drs|Eng|Exas?|Exm[ao]s?|Fls?|Ilm[ao]s?|Núm|Pág|Págs|Proc|Profa?|Sras?|Srs?|Vd|Vol',
  // English.
  'Art|Arts|Ch|Cl|Ex|Figs?|Hon|Messrs|Mrs?|Ms|Paras?|Pp|Prof|Rev|Sec|St|Vs',
  // German.
  'Abs|Anl|Az|Bd|Bl|Buchst|Bzw|Ca|Dr|Einschl|Evtl|Gem|Ggf|Hrn?|Inkl|Kap|Lit|Nrn?|Rdnr|Rn|Rz|Sog|Vgl|Ziff|Zzgl',
  // Spanish, French and Italian.
  'Avda|Avv|Dña|Dott|Egr|Excm[ao]|Gent|Ing|Lic|Mgr|Mlle|MM|Mme|Núm|Sigg?|Spett|Srta',
]
/** Also a letter by itself, as of a first name or in "z. B.". */
const LAST = new RegExp(String.raw`(?:^|[\s(«"“„/])(?:\p{L}|${WORDS.join('|')})\.\s*$`, 'iu')
/** "no." ends a sentence. */
const NUMBER = /(?:^|\s)Nos?\.\s*$/u
/** "V. Exa.", "z. B.", "J. P. Reis" and "p. 45". */
const FIRST = /^(?:[VS]\.\s?(?:Exc?\p{L}*|S\p{L}{0,2})\b|\p{L}\.\s?\p{L}\.|[fnps]\.\s\d|S\.\s\d)/u

/** Whether the text goes on behind its last point. */
export function endsWithAbbreviation(text: string): boolean {
  return LAST.test(text) || NUMBER.test(text)
}

/** Whether what looks like a label is none. */
export function beginsWithAbbreviation(text: string): boolean {
  return FIRST.test(text)
}
