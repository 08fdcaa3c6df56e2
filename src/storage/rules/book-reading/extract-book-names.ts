import type { nameKindOptions } from '#model/records/option-lists.ts'
import type { ArticleDraft } from '#platform/reading/build-articles.ts'
import { collapseSpaces } from './collapse-spaces.ts'

/** A part of a book; a text from elsewhere may have no pages. */
export type ReadArticle = Pick<ArticleDraft, 'title' | 'text'> & Partial<Pick<ArticleDraft, 'pageStart' | 'pageEnd'>>

type NameKind = (typeof nameKindOptions)[number]['value']

/** A name that a book seems to hold, for the DM to look at. */
export interface NameCandidate {
  name: string
  kind: NameKind
  notes: string
}

const mostNames = 160

/** One to four capitalised words. It begins where a word does, or a long run of capitals would take forever. */
const properName = String.raw`(?<![A-Za-z'’-])[A-Z][A-Za-z'’-]{2,}(?:\s+[A-Z][A-Za-z'’-]{2,}){0,3}`

/** A keyword at the beginning of a sentence or within one. */
const either = (word: string) => `[${word.charAt(0).toUpperCase()}${word.charAt(0)}]${word.slice(1)}`
const anyOf = (words: string) => String.raw`\b(?:${words.split(' ').map(either).join('|')})`
const named = (words: string) => new RegExp(String.raw`${anyOf(words)}\s+of\s+(${properName})`, 'g')

const namePatterns: readonly (readonly [NameKind, RegExp])[] = [
  ['continent', named('continent world')],
  ['country', named('kingdom empire republic principality country nation realm')],
  ['region', named('duchy province county region marches')],
  ['place', named('city town village port hamlet capital forest')],
  ['person', new RegExp(String.raw`\b(?:[Nn]amed|[Cc]alled|[Kk]nown\s+as)\s+(${properName})`, 'g')],
  [
    'shop',
    new RegExp(String.raw`(${properName}\s+(?:Inn|Tavern|Smithy|Market|Emporium|Apothecary|Bakery|Shop))\b`, 'g'),
  ],
]

/** Names of people, places and shops that a book seems to hold, as they are found. */
export function extractBookNames(articles: readonly ReadArticle[]): NameCandidate[] {
  const found = new Map<string, NameCandidate>()
  for (const { title, text } of articles) {
    addHeadingName(found, title)
    const notes = `Read from ${title || 'a book'}`
    for (const [kind, pattern] of namePatterns)
      // One by one, or a title would run into the first name of its text.
      for (const part of [title, text])
        for (const [, name = ''] of part.matchAll(pattern)) addNameCandidate(found, kind, name, notes)
  }
  return [...found.values()].slice(0, mostNames)
}

const stopNames = /^(?:the|chapter|part|section|introduction|contents|index|appendix)$/i

function addNameCandidate(found: Map<string, NameCandidate>, kind: NameKind, raw: string, notes: string): void {
  const given = collapseSpaces(raw)
  const name = kind === 'shop' ? given : given.replace(/^(?:the|an?) /i, '')
  const key = `${kind}|${name.toLowerCase()}`
  if (name.length < 3 || name.length > 48 || stopNames.test(name) || found.has(key)) return
  found.set(key, { name, kind, notes })
}

const sectionWords =
  /\b(?:notes?|inventory|equipment|rules|actions?|traits?|features?|abilities|spells?|contents|summary|overview)\b/i

/** What a heading's words tell of what it names. */
const headingKinds: readonly (readonly [NameKind, RegExp])[] = [
  ['shop', /\b(?:inn|tavern|smithy|market|emporium|apothecary|bakery|shop|stall)\b/i],
  ['continent', /\bcontinent\b/i],
  ['country', /\b(?:kingdom|empire|republic|realm|country|nation)\b/i],
  ['region', /\b(?:duchy|province|county|region|marches)\b/i],
  ['place', /\b(?:city|town|village|port|forest|mountains|keep|castle)\b/i],
  ['person', /^[A-Z][A-Za-z'’-]+(?: [A-Z][A-Za-z'’-]+){1,2}$/],
]

function addHeadingName(found: Map<string, NameCandidate>, title: string): void {
  const heading = collapseSpaces(title)
  if (heading.length > 48 || sectionWords.test(heading)) return
  const kind = headingKinds.find(([, pattern]) => pattern.test(heading))?.[0]
  if (kind) addNameCandidate(found, kind, heading, 'Heading')
}
