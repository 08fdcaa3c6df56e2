import { must } from '#model/base/refusal.ts'

/** What programs on Windows write outside of Unicode, where a language isn't written in the letters of windows-1252. */
const olderEncodings: readonly (readonly [encoding: string, languages: string])[] = [
  ['windows-1250', 'bs cs hr hu pl ro sk sl sq'],
  ['windows-1251', 'be bg kk ky mk ru sr tg tt uk'],
  ['windows-1253', 'el'],
  ['windows-1254', 'az tr'],
  ['windows-1255', 'he'],
  ['windows-1256', 'ar fa ur'],
  ['windows-1257', 'et lt lv'],
  ['windows-1258', 'vi'],
  ['windows-874', 'th'],
  ['shift_jis', 'ja'],
  ['euc-kr', 'ko'],
  ['big5', 'zh-TW zh-HK zh-Hant'],
  ['gbk', 'zh'],
]

/** Nobody's English needs an older encoding: what does is in the next language of whoever uses their browser in English. */
const writtenLanguage = () => navigator.languages.find((language) => !/^en\b/i.test(language)) ?? navigator.language

/**
 * The text of any file that somebody chose. Spreadsheets write it in UTF-8, in UTF-16 with a mark at the beginning, or in
 * the letters of their user's language, which are no valid UTF-8 as soon as one of them isn't English.
 */
export async function readTextFile(file: Blob, language = writtenLanguage()): Promise<string> {
  const text = await file.text()
  // Stands for what is no UTF-8. Nothing else needs to be looked at twice: a campaign may have hundreds of megabytes.
  if (!text.includes('\uFFFD')) return text
  const bytes = await file.arrayBuffer()
  const mark = [...new Uint8Array(bytes.slice(0, 2))].join(' ')
  const encoding = { '255 254': 'utf-16le', '254 255': 'utf-16be' }[mark] ?? 'utf-8'
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(olderEncoding(language)).decode(bytes)
  }
}

/** The same where it stands in a field then: what isn't of the `kinds` that are read there, such as a workbook, is refused. */
export async function readShownText(file: Blob, kinds: string): Promise<string> {
  const text = await readTextFile(file)
  must(!text.includes('\0'), `Only ${kinds} can be read here.`)
  return text
}

function olderEncoding(language: string): string {
  const isOf = (known: string) => language === known || language.startsWith(`${known}-`)
  return olderEncodings.find(([, languages]) => languages.split(' ').some(isOf))?.[0] ?? 'windows-1252'
}
