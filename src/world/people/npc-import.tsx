import { useMemo, useState } from 'react'
import { failureText } from '#ledger/run.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { npcImportDocumentSchema } from '#model/records/npcs/npc-import-document.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { npcImportFingerprint } from '#model/rules/npcs/import-identity.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

const largestFile = 5_000_000

const guides = [
  ['location-npcs.sample.json', 'Download NPC import example'],
  ['world-features.md', 'Import instructions'],
  ['location-npcs.schema.json', 'JSON Schema'],
] as const

function readDocument(text: string) {
  try {
    return npcImportDocumentSchema.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}

/** Brings a whole village in at once; whoever is there already stays as they are. */
export function NpcImport({ table }: { table: CampaignTable }) {
  const [text, setText] = useState('')
  const [error, setError] = useState('')
  const document = useMemo(() => readDocument(text), [text])
  const market = readMarket(table.journal.market)
  const load = async (file: File) => {
    setError('')
    try {
      must(file.size <= largestFile, 'Choose a JSON document up to 5 MB.')
      setText(await file.text())
    } catch (fault) {
      setError(failureText(fault, 'Import failed.'))
    }
  }
  const people = document?.npcs.map(({ name, locationId, inventory, copper }) => {
    const place = locationLabel(market, locationId)
    return `${name} (${place}, ${countOf(inventory.length, 'inventory lot')}, ${formatCopper(copper)})`
  })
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
          dirty={text !== ''}
          draft="NPC import"
          submit={() => {
            must(document, 'The NPC document is invalid. Check the import format and fields.')
            return { kind: 'npc-import', before: npcImportFingerprint(table), document }
          }}
          onDone={() => setText('')}
        >
          <FormField label="Import document">
            <TextArea rows={8} value={text} onChange={({ currentTarget }) => setText(currentTarget.value)} />
          </FormField>
          {text && (
            <p className="small">
              {people
                ? `${people.length} NPCs: ${people.join('; ')}. New accounts and inventory will be created; current NPCs are preserved.`
                : 'Invalid JSON or NPC fields. Your document is retained.'}
            </p>
          )}
        </WorldActionForm>
      </div>
    </FoldSection>
  )
}
