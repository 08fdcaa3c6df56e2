/*
 * Lists who can be ticked for a split, in three groups: party characters, selected purses that are
 * no longer eligible, and companion NPCs. The caller owns the selection; a tick hands back a
 * complete new list of ids and not a single change. Eligibility is worked out from the table and
 * the actor on each render, so the groups follow changes in the campaign.
 */
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { eligibleSplitRecipients, splitRecipientProblem } from '#model/rules/splits/plan-coin-split.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { SamplePeople } from '../sample-people.tsx'
import './split.css'

interface SplitRecipientPickerProps {
  table: CampaignTable
  /**
   * Decides who is eligible and which reason is given for somebody who is not.
   */
  actor: 'dm' | 'player'
  selected: readonly string[]
  onChange: (ids: string[]) => void
  /** The user's own characters. */
  you?: readonly string[]
  showBalances?: boolean
  legend?: string
}

/** Who takes part in a split. */
export function SplitRecipientPicker(props: SplitRecipientPickerProps) {
  const { table, actor, selected, onChange, you = [], showBalances, legend = 'Split evenly among' } = props
  const eligible = eligibleSplitRecipients(table, actor)
  const npcs = eligible.filter((purse) => isNpcCharacter(table, purse))
  // "All party characters" ticks exactly this list, so pressing it also unticks any NPC.
  const party = eligible.filter((purse) => !npcs.includes(purse))
  // Whoever can't take part any more is told, and loses the tick with the next one that changes.
  const others = table.purses.filter((purse) => selected.includes(purse.id) && !eligible.includes(purse))
  // Builds the new selection from the eligible purses, which fixes its order and drops everybody
  // else. With A, B and C eligible and C and X selected, ticking A gives A, C: X is gone, and A
  // comes first although it was ticked last.
  const choose = (ids: ReadonlySet<string>) => onChange(eligible.map(({ id }) => id).filter((id) => ids.has(id)))
  // An empty reason or a hidden balance is filtered out before joining, so no stray separator is
  // left in the hint.
  const row = (purse: Purse, about: string) => (
    <CheckboxRow
      key={purse.id}
      label={you.includes(purse.id) ? `${purse.name} (you)` : purse.name}
      hint={[about, showBalances && formatCopper(coinsToCopper(purse.coins))].filter(Boolean).join(' · ')}
      checked={selected.includes(purse.id)}
      onChange={(isTicked) =>
        choose(new Set(isTicked ? [...selected, purse.id] : selected.filter((id) => id !== purse.id)))
      }
    />
  )
  return (
    <fieldset>
      <legend className="mr-4 font-semibold sm:float-left">{legend}</legend>
      {party.length > 1 && (
        <span className="flex flex-wrap gap-x-4">
          <TextButton onClick={() => choose(new Set(party.map((purse) => purse.id)))}>All party characters</TextButton>
          <TextButton onClick={() => onChange([])}>None</TextButton>
        </span>
      )}
      <div className="clear-both">
        <SamplePeople />
      </div>
      {eligible.length === 0 && <p className="clear-both">No party characters can receive a share.</p>}
      <div className="recipients clear-both">
        {party.map((purse) => row(purse, you.includes(purse.id) ? 'Your own share stays in your purse' : 'Player'))}
        {others.map((purse) => row(purse, splitRecipientProblem(table, purse, actor) ?? ''))}
      </div>
      {npcs.length > 0 && (
        <>
          <p className="mt-2 font-semibold">
            Companion NPCs <Badge>DM only</Badge>
          </p>
          <div className="recipients">
            {npcs.map((purse) => row(purse, 'NPC travelling with the party · players never see this share'))}
          </div>
        </>
      )}
    </fieldset>
  )
}
