import { useFormDraft } from '#ledger/use-form-draft.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readBlacksmith } from '#model/records/smithing/blacksmith-state.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'

interface NpcForgesProps {
  npc: Npc
  table: CampaignTable
  dm: boolean
}

/** The forges that somebody works at, and whether they may take commissions there. */
export function NpcForges({ npc, table, dm }: NpcForgesProps) {
  const forges = readBlacksmith(table.journal.blacksmith).profiles.filter(({ npcId }) => npcId === npc.id)
  if (forges.length === 0) return null
  return (
    <>
      {forges.map(({ shopId, skill }) => (
        <p key={shopId}>
          {skill} blacksmith ·{' '}
          <AppLink href={`/shop/${encodeURIComponent(shopId)}#forge`} className="link">
            Blacksmith services <span className="arrow">→</span>
          </AppLink>
        </p>
      ))}
      {dm && <NpcSmithPermission npc={npc} />}
    </>
  )
}

function NpcSmithPermission({ npc }: { npc: Npc }) {
  const { value: blacksmithServices, dirty, set, settle } = useFormDraft(npc.blacksmithServices ?? false)
  return (
    <WorldActionForm
      label={`Save ${npc.name} smith permission`}
      variant="secondary"
      dirty={dirty}
      submit={() => ({ kind: 'npc-save', before: npc, npc: { ...npc, blacksmithServices } })}
      onDone={settle}
    >
      <CheckboxRow label={`Offers blacksmith services · ${npc.name}`} checked={blacksmithServices} onChange={set} />
    </WorldActionForm>
  )
}
