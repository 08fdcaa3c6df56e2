/*
 * Takes a JSON document of NPCs, typed or loaded from a file, and shows what importing it would do
 * before anything is sent. The text lives in a draft and is read again when it, the market or the
 * world's NPCs change. Reading checks the format, turns written places into location ids, and sets
 * apart those who are already there. The same result feeds both the preview and the command, so
 * only the newcomers listed on screen are submitted.
 */
import { useMemo, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt, must, refuse } from '#model/base/refusal.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { npcImportDocumentSchema } from '#model/records/npcs/npc-import-document.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { locationLabel, locationPathLabel } from '#model/records/places/location-chain.ts'
import { type MarketState, readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { npcImportFingerprint } from '#model/rules/npcs/import-identity.ts'
import { notThereYet } from '#model/rules/places/not-there-yet.ts'
import { normalizePlaceName } from '#model/rules/places/plan-name-import.ts'
import { readShownText } from '#platform/read-text-file.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

/**
 * Compared with the file's size in bytes: 5,000,000 still passes, one more is refused.
 */
const largestFile = 5_000_000

/**
 * Each pair is a file name under /download/ and the text of its link. The file name is also the
 * list key, so it has to stay unique.
 */
const guides = [
  ['location-npcs.sample.json', 'Download NPC import example'],
  ['world-features.md', 'Import instructions'],
  ['location-npcs.schema.json', 'JSON Schema'],
] as const

/**
 * Taken from the result of reading, so it follows the schema by itself.
 */
type ImportedNpc = ReturnType<typeof readDocument>['document']['npcs'][number]

/**
 * Names are compared in this normalized form only; what is shown and imported keeps the spelling
 * of the document.
 */
const plainName = ({ name }: Pick<Npc, 'name'>) => normalizePlaceName(name)
/**
 * The key of one person at one place. Encoding the pair as JSON keeps its parts apart: joined by a
 * dash, place "a" with "b-c" and place "a-b" with "c" would both give "a-b-c".
 */
const whoAndWhere = (npc: Pick<Npc, 'name' | 'locationId'>) => JSON.stringify([npc.locationId, plainName(npc)])

/** The document, with only those in it who aren't at their place yet. */
function readDocument(text: string, market: MarketState, there: readonly Npc[]) {
  // Text that doesn't fit the schema ends the reading here; the component's `attempt` turns that
  // into a message.
  const document = readWrittenJson(npcImportDocumentSchema, text)
  // Places must be resolved before the comparison, because the NPCs of the world hold location ids
  // while the document may hold names. One unknown or ambiguous place refuses the whole document,
  // not just that entry.
  const listed = document.npcs.map((npc) => ({ ...npc, locationId: placeId(market, npc.locationId) }))
  const npcs = notThereYet(listed, whoAndWhere, there.map(whoAndWhere))
  // Compares by reference, so it relies on `npcs` holding the very objects of `listed`. Copies
  // made in between would make everybody count as known.
  const known = listed.filter((npc) => !npcs.includes(npc))
  /** Who moved since an earlier import, or is only called the same. */
  const elsewhere = there.filter((npc) =>
    npcs.some((one) => plainName(one) === plainName(npc) && one.locationId !== npc.locationId),
  )
  // The spread keeps the document's other fields and replaces only its list. `elsewhere` holds
  // people of the world, not of the document: if Mira lives at the docks and the document puts a
  // Mira at the mill, the Mira of the docks is in it.
  return { document: { ...document, npcs }, known, elsewhere }
}

/** The place that somebody wrote down: its id, its name, or where that isn't enough "Sword Coast / Docks". */
function placeId(market: MarketState, written: string): string {
  // An exact id comes first and is never ambiguous, even if another place has that same text as
  // its name.
  if (market.locations.some(({ id }) => id === written)) return written
  const sought = normalizePlaceName(written)
  // A place matches by its name or its full path, and counts once even if both fit. Two matches
  // are enough to know that the text is ambiguous, so further ones are ignored.
  const [found, other] = market.locations.filter(({ id, name }) =>
    [name, locationPathLabel(market, id)].some((label) => normalizePlaceName(label) === sought),
  )
  if (!found) return refuse(`No place is called “${written}”. Write the name of one that the campaign has.`)
  // With two places named "Docks", the bare name is refused, and the message gives the path of the
  // first match as an example of what to write.
  must(!other, `Several places are called “${written}”. Write “${locationPathLabel(market, found.id)}” for this one.`)
  return found.id
}

/** Brings a whole village in at once; whoever is there already stays as they are. */
export function NpcImport({ table }: { table: CampaignTable }) {
  const edit = useTextDraft({ form: 'npc-import', subject: 'NPC import' })
  const { text, write } = edit
  const [error, setError] = useState('')
  const market = readMarket(table.journal.market)
  const { npcs } = readWorld(table.journal.world)
  // Gives the message as a string when reading was refused, and the result as an object otherwise.
  // The checks with `typeof` further down rest on that difference.
  const read = useMemo(() => attempt(() => readDocument(text, market, npcs)), [text, market, npcs])
  // A chosen file ends up in the same draft as typed text and replaces what stood there, so both
  // go through the same reading and preview.
  const load = async (file: File) => {
    setError('')
    try {
      // Checked before the file is read, so one that is too large never gets loaded as text.
      must(file.size <= largestFile, 'Choose a JSON document up to 5 MB.')
      write(await readShownText(file, 'JSON documents'))
    } catch (fault) {
      // This is for trouble with the file itself and stands by the file button. Faults in the
      // document's content appear below the text field, and the draft stays as it was.
      setError(failureText(fault, 'Import failed.'))
    }
  }
  // Counts lots, not pieces: a single lot of twenty arrows is one inventory lot here.
  const describe = ({ name, locationId, inventory, copper }: ImportedNpc) => {
    const place = locationLabel(market, locationId)
    return `${name} (${place}, ${countOf(inventory.length, 'inventory lot')}, ${formatCopper(copper)})`
  }
  return (
    <FoldSection look="line" title="Import NPCs" hint="A whole village at once, from a JSON document">
      <div className="grid gap-3">
        <p className="flex flex-wrap gap-x-4">
          {guides.map(([file, label]) => (
            <a key={file} href={`/download/${file}`} download className="link">
              {label}
            </a>
          ))}
        </p>
        <FileButton
          label="NPC JSON file"
          accept=".json,application/json"
          disabled={false}
          onChoose={(file) => void load(file)}
        >
          Choose NPC JSON file
        </FileButton>
        <ErrorLine>{error}</ErrorLine>
        <WorldActionForm
          label="Import reviewed NPCs"
          variant="secondary"
          edit={edit}
          submit={() => {
            // An empty or faulty text can be submitted, and is stopped here. The check also tells
            // the type checker that `read` is an object below.
            must(typeof read !== 'string', 'The NPC document is invalid. Check the import format and fields.')
            must(read.document.npcs.length > 0, 'Everybody in this document is there already.')
            // The fingerprint is taken from the table that the preview was drawn from, and goes
            // along as `before`. The document is the filtered one, without those who are there
            // already.
            return { kind: 'npc-import', before: npcImportFingerprint(table), document: read.document }
          }}
        >
          <LongTextField label="Import document" rows={8} value={text} onChange={write} />
          {text && typeof read === 'string' && (
            <ErrorLine role="status">{`Invalid JSON or NPC fields. Your document is retained.\n${read}`}</ErrorLine>
          )}
          {typeof read === 'object' && read.document.npcs.length > 0 && (
            <p className="small">
              {countOf(read.document.npcs.length, 'NPC')}: {read.document.npcs.map(describe).join('; ')}. New accounts
              and inventory will be created; current NPCs are preserved.
            </p>
          )}
          {typeof read === 'object' && read.elsewhere.length > 0 && (
            <p className="small">
              Called the same elsewhere:{' '}
              {joinNames(read.elsewhere.map((npc) => `${npc.name} (${locationLabel(market, npc.locationId)})`))}.
              Whoever only moved there would be in the campaign twice.
            </p>
          )}
          {typeof read === 'object' && read.known.length > 0 && (
            <p className="small">There already: {joinNames(read.known.map(({ name }) => name))}.</p>
          )}
        </WorldActionForm>
      </div>
    </FoldSection>
  )
}
