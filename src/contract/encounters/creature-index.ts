/*
 * Reads the creatures of one rules document from Open5e, turns them into combatants, and searches
 * and pages them. `createCreatureIndex` returns a function that holds the last complete list in
 * its closure and decides by age whether to read again. A read goes page by page, and each raw
 * record either passes the combatant schema or is dropped. `findCreatures` and `creaturePage` hold
 * no state and work on the rows that function gives.
 */
import { bestFirst, matcher } from '#model/base/search.ts'
import { must, parseOrRefuse, Refusal } from '#model/base/refusal.ts'
import { cutText } from '#model/base/text.ts'
import { type Combatant, combatantSchema } from '#model/records/encounters/combatant.ts'
import { type EncounterBuilderFilters, encounterBuilderFiltersSchema } from '#model/records/encounters/encounter.ts'
import { tokenSizeClasses } from '#model/records/world/token-size.ts'
import {
  hasResultsList,
  open5eCacheLifetimeMs,
  open5eCredit,
  open5eErrorMessage,
  type OpenRulesSettings,
  type ReadOpen5e,
} from '../open-rules/open5e.ts'
import { creatureAbilities, fieldsOf, listOf, textOf } from '../open-rules/open5e-fields.ts'

/** A creature of the open rules, ready to fight. */
export interface IndexedCreature extends Combatant {
  type: string
  /** Where it lives, separated by commas. */
  environments: string
}

const hour = 3_600_000
/**
 * Bounds the loop if the service keeps naming a next page. At 500 a page, ten pages reach 5,000
 * creatures.
 */
const mostPages = 10
const document = 'srd-2014'

/**
 * `page` is only a place to fill: `readCreatures` overwrites it for each request. A field that
 * `readCreature` needs must be listed here too, or it may be missing from the answer and read as
 * empty.
 */
const query = {
  document__key__in: document,
  limit: '500',
  page: '',
  ordering: 'name',
  fields:
    'key,name,document,type,size,armor_class,hit_points,challenge_rating,experience_points,initiative_bonus,modifiers,traits,actions,environments',
  document__fields: 'key,name',
  type__fields: 'name',
  size__fields: 'key,name',
  traits__fields: 'name,desc',
  actions__fields: 'name,desc',
  environments__fields: 'name',
}

/** The index as a whole can't be used; the status is what a server answers. */
class CreatureIndexFault extends Refusal {
  readonly status = 503
}

/**
 * Gives the creatures of the open rules. They are read again after an hour; while they can't be, those of the last week
 * serve.
 */
export function createCreatureIndex(
  settings: OpenRulesSettings,
  readOpen5e: ReadOpen5e,
  now: () => number = () => Date.now(),
): () => Promise<readonly IndexedCreature[]> {
  // Set only once every page has been read, so a read that fails halfway leaves the earlier rows
  // as they were.
  let known: { at: number; rows: readonly IndexedCreature[] } | undefined
  return async () => {
    // Without earlier rows the age is infinite, so neither the hour nor the week can apply.
    const age = known ? now() - known.at : Infinity
    if (known && age < hour) return known.rows
    try {
      const rows = await readCreatures(settings, readOpen5e)
      known = { at: now(), rows }
      return rows
    } catch (error) {
      // `known.at` stays as it is, so the next call tries the service again instead of trusting
      // the old rows for another hour.
      if (known && age < open5eCacheLifetimeMs) return known.rows
      // These faults already carry their own sentence. Other errors are put into words below and
      // kept as the cause.
      if (error instanceof CreatureIndexFault) throw error
      throw new CreatureIndexFault(
        `${open5eErrorMessage(error)} Saved encounters and custom enemies remain available.`,
        { cause: error },
      )
    }
  }
}

async function readCreatures(settings: OpenRulesSettings, readOpen5e: ReadOpen5e): Promise<IndexedCreature[]> {
  const rows: IndexedCreature[] = []
  for (let page = 1; page <= mostPages; page += 1) {
    const address = `${settings.origin}/v2/creatures/?${new URLSearchParams({ ...query, page: String(page) })}`
    const answer = await readOpen5e(address, { memory: false })
    if (!hasResultsList(answer)) throw new CreatureIndexFault('Open5e returned an unexpected creature index.')
    // `flatMap` drops the empty array that stands for an unusable creature, so one bad record
    // doesn't spoil the page.
    rows.push(...answer.results.flatMap((creature) => readCreature(creature, settings) ?? []))
    if (!answer.next) return rows
  }
  // Reached only when the tenth page still names another. The rows read so far are given up, as a
  // partial index would look complete.
  throw new CreatureIndexFault('Open5e index exceeds the supported size. Please use custom enemies for now.')
}

/** A creature that lacks what a fight needs is left out. */
function readCreature(value: unknown, settings: OpenRulesSettings): IndexedCreature | undefined {
  const creature = fieldsOf(value)
  if (fieldsOf(creature['document'])['key'] !== document) return undefined
  const { key, name, hit_points: hp, armor_class: ac, challenge_rating: cr } = creature
  const size = creatureSizeOf(creature['size'])
  // The values are still unknown here, and the schema judges them. `satisfies` checks the keys
  // alone: a new field of `Combatant` that is neither set here nor excluded below fails to
  // compile. The initiative bonus falls back to the dexterity modifier, then to 0, and a rating of
  // "0.25" becomes 0.25.
  const read = combatantSchema.safeParse({
    id: key,
    sourceKey: key,
    name,
    side: 'enemy',
    hp,
    maxHp: hp,
    ac,
    initiative: null,
    initiativeBonus: creature['initiative_bonus'] ?? fieldsOf(creature['modifiers'])['dexterity'] ?? 0,
    conditions: '',
    notes: cutText(creatureAbilities(creature), 16_000),
    cr: typeof cr === 'string' ? Number(cr) : cr,
    xp: creature['experience_points'],
    source: open5eCredit('SRD 5.1', settings),
    ...(size && { size }),
  } satisfies Record<
    keyof Omit<Combatant, 'ownSide' | 'isPlayed' | 'size' | 'joinedAs' | 'taken' | `sheet${string}`>,
    unknown
  >)
  if (!read.success) return undefined
  const environments = listOf(creature['environments']).map((environment) => textOf(environment['name']))
  return { ...read.data, type: textOf(fieldsOf(creature['type'])['name']), environments: environments.join(', ') }
}

/** A size as the index writes it: a record, or its name. */
export function creatureSizeOf(value: unknown): Combatant['size'] {
  const { key, name } = fieldsOf(value)
  // A plain string has no fields, so it falls through to `value` itself: " Medium " becomes
  // "medium". Anything that isn't a known size class, such as "swarm", gives undefined, and the
  // creature is kept without a size.
  const text = textOf(key ?? name ?? value)
    .trim()
    .toLowerCase()
  return tokenSizeClasses.find((size) => size === text)
}

/** The creatures whose name or type, and whose home, hold the words that were asked for. */
export function findCreatures(
  creatures: readonly IndexedCreature[],
  filters: EncounterBuilderFilters,
): IndexedCreature[] {
  // Only these two filters count here; party size, level and difficulty don't narrow the search.
  const { enemy, environment } = parseOrRefuse(encounterBuilderFiltersSchema, filters)
  const [match, matchHome] = [matcher(enemy), matcher(environment)]
  // The home only lets a creature in or keeps it out. When it fits, the result for name and type
  // is what `bestFirst` gets.
  return bestFirst(creatures, ({ name, type, environments }) => matchHome(environments) && match(name, type))
}

const pageLength = 20

/**
 * A missing page means the first; 0, 1.5 and 101 are refused.
 */
export function checkIndexPage(page = 1): number {
  must(Number.isInteger(page) && page >= 1 && page <= 100, 'Invalid index page.')
  return page
}

/**
 * Relies on a page of 1 or more, which it doesn't check itself. With 40 creatures page 2 ends
 * exactly at 40, so `more` is false; a page past the end is empty.
 */
export function creaturePage(creatures: readonly IndexedCreature[], page: number) {
  const end = page * pageLength
  return { creatures: creatures.slice(end - pageLength, end), more: creatures.length > end }
}
