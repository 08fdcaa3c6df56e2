/*
 * Lists the people it is given with the reason for their absence, where they will return to, and
 * ways to their sheet and placement. `AwayCharacters` works out the reason and draws each line's
 * start, then calls back for the rest. This callback returns an element for each person, so nobody
 * is left out.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { downtimeReturnLabel, placePath } from '#model/rules/party/group-summaries.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { AwayCharacters } from './away-characters.tsx'
import './groups.css'

interface AwayListProps {
  table: CampaignTable
  people: readonly Purse[]
  /**
   * Gets the purse's id; the list itself moves nobody.
   */
  onPlacement: (purseId: string) => void
}

/** Who isn't with the party, why, and the way to bring them back. */
export function AwayList({ table, people, onPlacement }: AwayListProps) {
  return (
    <ul>
      <AwayCharacters table={table} people={people}>
        {(purse, reason) => {
          const { id, name } = purse
          // Shown when there is neither downtime nor a ship to name; an empty path leaves "Own
          // position" by itself.
          const path = placePath(table, characterPlacement(table, purse).locationId)
          const back = downtimeReturnLabel(table, purse)
          return (
            <>
              <span className="small">
                {reason || `Own position${path && `: ${path}`}`}
                {back && ` · returns to ${back}`}
              </span>
              <TextLink href={characterSheetHref(id)} aria-label={`Open sheet: ${name}`}>
                Open sheet
              </TextLink>
              <span data-placement={id}>
                <Button variant="ghost" aria-label={`Placement of ${name}`} onClick={() => onPlacement(id)}>
                  Placement
                </Button>
              </span>
            </>
          )
        }}
      </AwayCharacters>
    </ul>
  )
}
