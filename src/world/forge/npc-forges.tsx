/*
 * Shows on a person's page the forges whose profile names them as the smith, each with a link to
 * the forge section of its shop. For a DM it adds a small form that stores whether this person
 * offers blacksmith services.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'

interface NpcForgesProps {
  npc: Npc
  table: CampaignTable
  dm: boolean
}

/** The forges that somebody works at, and whether they may take commissions there. */
export function NpcForges({ npc, table, dm }: NpcForgesProps) {
  // One person may be the smith of several shops, so this filters and doesn't stop at the first
  // match. With no match nothing is rendered, the permission form included.
  const forges = readBlacksmith(table.journal.blacksmith).profiles.filter(({ npcId }) => npcId === npc.id)
  if (forges.length === 0) return null
  return (
    <>
      {forges.map(({ shopId, skill }) => (
        <p key={shopId}>
          {skill} blacksmith ·{' '}
          <ArrowLink href={`/shop/${encodeURIComponent(shopId)}#forge`}>Blacksmith services</ArrowLink>
        </p>
      ))}
      {dm && <NpcSmithPermission npc={npc} />}
    </>
  )
}

function NpcSmithPermission({ npc }: { npc: Npc }) {
  // A record without the flag counts as false, so the checkbox has a definite value from the
  // start.
  const { blacksmithServices = false } = npc
  // The draft holds just this flag, and its key contains the person's id, which keeps the drafts
  // of two people apart. On saving, the draft is spread over the full record, and the record as it
  // was goes along as before.
  const edit = useDraft({ form: `npc-smith/${npc.id}`, subject: 'smith permission', stored: { blacksmithServices } })
  return (
    <WorldActionForm
      label={`Save ${npc.name} smith permission`}
      variant="secondary"
      edit={edit}
      submit={() => ({ kind: 'npc-save', before: npc, npc: { ...npc, ...edit.draft } })}
    >
      <CheckboxRow label={`Offers blacksmith services · ${npc.name}`} {...edit.tick('blacksmithServices')} />
    </WorldActionForm>
  )
}
