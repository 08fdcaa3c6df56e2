/*
 * Settles on one icon file, a colour and a category for an entry, and tells which kind of evidence
 * decided. `resolveFantasyIcon` lets `identify` work out kind and key, then tries the record under
 * that key, a record of the same name, a phrase in the name and at last the category; the first
 * hit returns. The category is worked out before these steps, since the last two take their colour
 * from it. `iconOfName` needs only rules and a name, so trade goods use it without an entry.
 */
import { categoryColours, type CategoryGroup, categoryIcons, defaultIconColor } from './category-icons.ts'
import { creatureIconRules } from './creature-icon-rules.ts'
import { getIconLookup, type IconLookup, type IconRecord } from './icon-lookup.ts'
import { type IconRules, normalizeIconName } from './icon-rules.ts'
import { itemIconRules } from './item-icon-rules.ts'
import { type NavigationIcon, navigationIcons } from './navigation-icons.ts'

/** What is known of something that gets an emblem. */
export interface IconEntry {
  kind?: string | undefined
  key?: string | undefined
  sourceKey?: string | undefined
  catalogId?: string | undefined
  id?: string | undefined
  source?: string | undefined
  notes?: string | undefined
  /** Lines of a label, a colon and a value. */
  facts?: readonly string[] | undefined
  school?: string | undefined
  type?: string | undefined
  category?: string | undefined
  name?: string | undefined
}

interface IconChoice {
  icon: string
  color: string
  category: string
  /**
   * The step that decided. `category` also covers the default icons, so it doesn't prove that a
   * category was known.
   */
  matchedBy: 'navigation' | 'source' | 'name' | 'family' | 'category'
}

interface IconOptions {
  ui?: NavigationIcon | undefined
  categoryOnly?: boolean
  /**
   * `null` stands for having no records, and leaves the choice to phrases and category. Only a
   * lookup that is left out asks `getIconLookup`.
   */
  lookup?: IconLookup | null
}

const defaultIcons = new Map([
  ['items', 'knapsack.svg'],
  ['magicitems', 'magic-swirl.svg'],
  ['spells', 'spell-book.svg'],
  ['creatures', 'hydra.svg'],
  ['conditions', 'aura.svg'],
])
const anyIcon = 'knapsack.svg'

const kindCategoryGroup = new Map<string, CategoryGroup>([
  ['spells', 'spellSchools'],
  ['creatures', 'creatureTypes'],
  ['conditions', 'conditions'],
  ['damage', 'damageTypes'],
])

/**
 * Turns shop categories into item categories: `smith` is drawn and coloured as `weapon`. A word
 * that isn't a key here stays as it is.
 */
const shopKindCategory = new Map([
  ['provisions', 'trade-good'],
  ['smith', 'weapon'],
  ['cloth', 'adventuring-gear'],
  ['apothecary', 'potion'],
  ['inn', 'service'],
  ['general', 'adventuring-gear'],
  ['curios', 'wondrous-item'],
  ['stable', 'mount'],
  ['scribe', 'scroll'],
  ['jewels', 'jewelry'],
  ['mixed', 'trade-good'],
])

/**
 * Spells and conditions have no rules, so a phrase in their name decides nothing and they go on to
 * their category.
 */
const rulesOfKind = new Map<string, IconRules>([
  ['items', itemIconRules],
  ['magicitems', itemIconRules],
  ['creatures', creatureIconRules],
])

/** Chooses an emblem by the surest evidence there is: its record, its name, a word in its name, its category. */
export function resolveFantasyIcon(entry: IconEntry = {}, options: IconOptions = {}): IconChoice {
  const { ui, categoryOnly = false, lookup = getIconLookup() } = options
  if (ui !== undefined)
    return choice(Object.hasOwn(navigationIcons, ui) ? `${navigationIcons[ui]}.svg` : anyIcon, '', 'navigation')

  const { kind, key } = identify(entry)
  const record = lookup?.records.get(`${kind}:${key}`)
  // Category keys are written with hyphens: `trade good` has to become `trade-good` to be found.
  const told = normalizeIconName(categoryText(entry, kind)).replaceAll(' ', '-')
  const category = record?.category || (shopKindCategory.get(told) ?? told)
  // With `categoryOnly` a record still lends its category above; just its own icon is passed over.
  if (!categoryOnly) {
    if (record) return choice(record.icon, record.category, 'source')
    const name = normalizeIconName(entry.name ?? '')
    const named = name && nameRecord(lookup, kind, name)
    if (named) return choice(named.icon, named.category, 'name')
    const rules = rulesOfKind.get(kind)
    const family = rules && name && iconOfName(rules, name)
    // A phrase tells only the icon. The colour stays that of the entry's category, unlike above,
    // where the record brings its own.
    if (family) return choice(family, category, 'family')
  }
  const group = kindCategoryGroup.get(kind) ?? 'itemCategories'
  const icon = categoryIcons.get(group)?.get(category) ?? defaultIcons.get(kind) ?? anyIcon
  return choice(icon, category, 'category')
}

function choice(icon: string, category: string, matchedBy: IconChoice['matchedBy']): IconChoice {
  return { icon, color: categoryColours.get(category) ?? defaultIconColor, category, matchedBy }
}

const referenceKinds = 'items|magicitems|spells|creatures'
const catalogId = new RegExp(`^open5e:(${referenceKinds}):(.+)$`)
const referenceLink = new RegExp(`https?://api\\.open5e\\.com/v2/(${referenceKinds})/([\\w-]+)`)

function identify(entry: IconEntry): { kind: string; key: string } {
  const kind = !entry.kind || entry.kind === 'item' ? 'items' : entry.kind
  // `open5e:creatures:goblin` gives the kind `creatures` and the key `goblin`, whatever kind the
  // entry itself names.
  const imported = catalogId.exec(entry.catalogId ?? entry.id ?? '')
  if (imported) return { kind: imported[1] ?? kind, key: imported[2] ?? '' }
  const key = entry.key ?? entry.sourceKey ?? ''
  // Links count only where there is no key. The line break keeps a link at the end of the source
  // from running on into the notes.
  const linked = key === '' ? referenceLink.exec(`${entry.source ?? ''}\n${entry.notes ?? ''}`) : null
  return linked ? { kind: linked[1] ?? kind, key: linked[2] ?? '' } : { kind, key }
}

function categoryText({ facts = [], ...entry }: IconEntry, kind: string): string {
  // `Type: Undead` gives `Undead` for the label `Type`: the 2 skips the colon and the space.
  const fact = (label: string) => facts.find((line) => line.startsWith(`${label}: `))?.slice(label.length + 2)
  if (kind === 'spells') return entry.school ?? fact('School') ?? ''
  if (kind === 'creatures') return entry.type ?? fact('Type') ?? ''
  if (kind === 'conditions') return entry.key ?? entry.name ?? ''
  return entry.category ?? fact('Type') ?? ''
}

function nameRecord(lookup: IconLookup | null, kind: string, name: string): IconRecord | undefined {
  const inKind = (of: string) => lookup?.names.get(of)?.get(name)
  // A plain item may borrow the icon of a magic item of the same name, but not the other way
  // round.
  return inKind(kind) ?? (kind === 'items' ? inKind('magicitems') : undefined)
}

/** The emblem of the best phrase in a name. */
export function iconOfName(rules: IconRules, name: string): string | undefined {
  const words = normalizeIconName(name).split(' ')
  // Singulars are tried only when the words as written match nothing, so a phrase that is itself a
  // plural keeps its own icon.
  return iconOfPhrase(rules, words) ?? iconOfPhrase(rules, words.map(singular))
}

/** Looks up each run of words. Trying all the phrases instead would slow down every redraw of a long list. */
function iconOfPhrase({ phrases, mostWords }: IconRules, words: readonly string[]): string | undefined {
  const told = words.flatMap((_, start) => {
    // With `mostWords` at 2, `fine steel ingots` looks up `fine`, `fine steel`, `steel`, `steel
    // ingots` and `ingots`.
    const next = words.slice(start, start + mostWords)
    return next.flatMap((_word, end) => phrases.get(next.slice(0, end + 1).join(' ')) ?? [])
  })
  // The sort is stable: at equal weight the phrase that begins further left wins, then the shorter
  // one.
  return told.toSorted((a, b) => b.weight - a.weight)[0]?.icon
}

function singular(word: string): string {
  // `torches` becomes `torch`. `axes` is too short for this line and loses only its last letter
  // below, while `glass` keeps its double s.
  if (word.length > 4 && /(?:ch|sh|x)es$/.test(word)) return word.slice(0, -2)
  return word.length > 3 && /[^s]s$/.test(word) ? word.slice(0, -1) : word
}
