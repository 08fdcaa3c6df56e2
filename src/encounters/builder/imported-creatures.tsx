/*
 * Lets the DM add creatures from the campaign's imported resource packs, singly or as a generated
 * group. One component chooses the pack, the other searches, pages and adds within it. Entries
 * become combatants through creatureEntryToCombatant and are handed to onAdd, whose returned text
 * is shown as the notice. Generation runs here in the browser and draws on the wishes of the enemy
 * finder, narrowed further by the local search.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { failureText } from '#platform/failure-text.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { EncounterBuilderFilters } from '#model/records/encounters/encounter.ts'
import {
  type ResourcePack,
  type ResourcePackEntry,
  resourcePackIdentity,
} from '#model/records/library/resource-pack.ts'
import { generateEncounterEnemies } from '#model/rules/encounters/generate-enemies.ts'
import { creatureEntryWarnings } from '#model/rules/resource-packs/preview-resource-pack.ts'
import { random32 } from '#platform/random.ts'
import { bestFirst, matcher } from '#model/base/search.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import { libraryRecordHref } from '#shell/links/library-record-href.ts'
import { Button } from '#ui/controls/button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CreatureFace } from '../creature-face.tsx'
import { FormEntry } from '../form-entry.tsx'
import { creatureEntryToCombatant } from './creature-from-pack.ts'

/**
 * Narrows the pack's entries to those with creature stats, which the rows and the completeness
 * check read.
 */
type Creature = Extract<ResourcePackEntry, { kind: 'creature' }>

interface ImportedCreaturesProps {
  disabled: boolean
  filters: EncounterBuilderFilters
  /** Gives what to tell; a refusal is told here. */
  onAdd: (added: readonly Combatant[]) => string
}

/** The creatures out of books that the DM imported into the campaign. */
export function ImportedCreatures(props: ImportedCreaturesProps) {
  // Packs without a single creature aren't offered. If the library is absent or no pack is left,
  // the hint to add one is shown instead.
  const packs = useLedgerValue((table) => table.journal.resourceLibrary)?.packs.filter(
    (pack) => creaturesOf(pack).length > 0,
  )
  const [chosen, setChosen] = useState('')
  // The choice is kept as an identity and looked up on each render. With nothing chosen yet, or
  // when the chosen pack is no longer there, the first pack is used, so the select and the list
  // agree.
  const pack = packs?.find((candidate) => resourcePackIdentity(candidate) === chosen) ?? packs?.[0]
  return (
    <section className="builder-part" aria-label="Imported creatures">
      <h3 className="caps">Imported campaign creatures</h3>
      {packs && pack ? (
        <>
          <FormEntry label="Creature resource pack">
            <Select
              options={packs.map((candidate) => ({
                value: resourcePackIdentity(candidate),
                label: `${candidate.title} · ${candidate.revision}`,
              }))}
              value={resourcePackIdentity(pack)}
              onChange={setChosen}
            />
          </FormEntry>
          <PackCreatures key={resourcePackIdentity(pack)} pack={pack} {...props} />
        </>
      ) : (
        <p className="small hint">
          Add a reviewed resource pack in{' '}
          <TextLink href="/library#resource-packs">
            Library <span className="arrow">→</span> Resource packs
          </TextLink>{' '}
          to reuse its creatures.
        </p>
      )}
    </section>
  )
}

const creaturesOf = ({ entries }: ResourcePack) => entries.filter((entry) => entry.kind === 'creature')
/**
 * Asks for the same warnings on which creatureEntryToCombatant refuses, so the Add button is off
 * for entries that would fail by them. Notes that are too long aren't covered here; they are
 * refused on adding.
 */
const isComplete = (creature: Creature) => creatureEntryWarnings(creature).length === 0
/**
 * The pages are counted from 0 in the state and from 1 on screen. With 45 matches there are 3
 * pages, and page 2 in the state holds the rows 40 to 44.
 */
const rowsOfPage = 20

/**
 * Search, page and messages belong to one pack. The parent gives each pack its own key, so
 * choosing another mounts this anew with everything blank.
 */
function PackCreatures({ pack, disabled, filters, onAdd }: ImportedCreaturesProps & { pack: ResourcePack }) {
  const creatures = creaturesOf(pack)
  const [chosen, setChosen] = useState('')
  const [search, setSearch] = useState('')
  const [page, setPage] = useState(0)
  const [error, setError] = useState('')
  const [notice, setNotice] = useState('')
  const match = matcher(search)
  const matching = bestFirst(creatures, ({ name, tags }) => match(name, ...tags))
  const pages = Math.ceil(matching.length / rowsOfPage)
  // The combatants are made inside the try, so a refused conversion and a refusal by onAdd end in
  // the same error line. The second argument is the text handed to failureText for the failure at
  // hand.
  const add = (make: () => Combatant[], otherwise: string) => {
    setError('')
    setNotice('')
    try {
      setNotice(onAdd(make()))
    } catch (failure) {
      setError(failureText(failure, otherwise))
    }
  }
  const generate = () => {
    // These come from the finder's fields, not from the search box below; a creature has to pass
    // both.
    const [matchEnemy, matchHome] = [matcher(filters.enemy), matcher(filters.environment)]
    // Starts from all matches, not just the visible page. Incomplete entries are left out
    // beforehand because their conversion would throw. The enemy wish is held against name and
    // tags, the environment against the tags and not the name.
    const candidates = matching.filter(
      (creature) =>
        isComplete(creature) && matchEnemy(creature.name, ...creature.tags) && matchHome('', ...creature.tags),
    )
    // A creature that can't join says so only when it comes up.
    const known = candidates.map((creature) => creatureEntryToCombatant(pack, creature, creature.id))
    // The candidates carry their entry ids, which repeat if a creature is taken twice, so a maker
    // of new ids goes along. The random source is passed in as well.
    return generateEncounterEnemies(known, filters, { random: random32, newId: randomId })
  }
  // Each new search goes back to the first page. Otherwise the DM could stand past the end: on
  // page 2 with only 5 matches left, the slice would start at 40 and show nothing.
  const find = (text: string) => {
    setSearch(text)
    setPage(0)
  }
  return (
    <>
      <div className="form-entries">
        <FormEntry label="Find an imported monster" width="half">
          <Select
            none="All imported monsters"
            options={creatures}
            value={chosen}
            onChange={(value) => {
              // Picking a monster also puts its name into the search, so the list and the
              // generation narrow to what matches that name; others that match it stay listed.
              // Choosing all monsters finds no entry and empties the search.
              setChosen(value)
              find(creatures.find(({ id }) => id === value)?.name ?? '')
            }}
          />
        </FormEntry>
        <FormEntry label="Search imported creatures" width="half">
          <TextInput value={search} onChange={find} />
        </FormEntry>
      </div>
      <Button variant="secondary" disabled={disabled} onClick={() => add(generate, 'Could not generate enemies.')}>
        Generate from imported creatures
      </Button>
      <p className="small hint">
        Uses the generation target above and the current pack filters. Each addition is an editable copy; traits,
        actions and source pages remain in its notes.
      </p>
      <ErrorLine>{error}</ErrorLine>
      <p role="status" className="small">
        {notice}
      </p>
      {matching.length === 0 && <p>No imported creatures match.</p>}
      <ul className="builder-found">
        {matching.slice(page * rowsOfPage, (page + 1) * rowsOfPage).map((creature) => (
          <li key={creature.id} className="list-line">
            <CreatureFace creature={{ name: creature.name, sourceKey: '' }} />
            <div>
              <AppLink
                href={libraryRecordHref('resource', pack.id, pack.revision, creature.id)}
                className="name no-underline hover:underline"
              >
                {creature.name} <span className="arrow">→</span>
              </AppLink>
              <p className="meta">
                CR {creature.stats.cr ?? 'unknown'} · HP {creature.stats.hp ?? 'unknown'} · AC{' '}
                {creature.stats.ac ?? 'unknown'}
              </p>
              <p className="meta">{creature.sources.map(({ pdfPage }) => `PDF p. ${pdfPage}`).join(', ')}</p>
              {!isComplete(creature) && (
                <p className="meta">
                  Incomplete stats. Correct the JSON or add a custom enemy after reviewing the source.
                </p>
              )}
            </div>
            <Button
              variant="secondary"
              className="as-icon"
              disabled={disabled || !isComplete(creature)}
              onClick={() =>
                add(() => [creatureEntryToCombatant(pack, creature, randomId())], 'Could not add creature.')
              }
            >
              <Plus className="ico" aria-hidden />
              <span>
                Add <span className="read-aloud">imported {creature.name}</span>
              </span>
            </Button>
          </li>
        ))}
      </ul>
      {pages > 1 && (
        <div className="actions">
          <Button variant="ghost" disabled={page === 0} onClick={() => setPage(page - 1)}>
            Previous imported creatures
          </Button>
          <span className="figure">
            {page + 1} / {pages}
          </span>
          <Button variant="ghost" disabled={page + 1 >= pages} onClick={() => setPage(page + 1)}>
            More imported creatures
          </Button>
        </div>
      )}
    </>
  )
}
