/*
 * Offers to fill an encounter's party size and level from the characters who are with the party.
 * Pressing the button takes a first proposal from the ledger and keeps it as `review`; the panel
 * below edits that proposal through `change` and hands a plan to `onUse` when the DM confirms.
 * Until then the encounter is untouched, and cancelling drops the proposal. Characters are read
 * live from the ledger, while the ticked ids and the level belong to the open review. What the
 * ticks amount to is worked out by `xpPartySummary` on each render, so nothing derived is stored.
 */
import { useEffect, useRef, useState } from 'react'
import { useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import { isInParty } from '#model/rules/party/character-placement.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { characterLevels } from '../character-levels.ts'
import { FormEntry } from '../form-entry.tsx'
import { xpPartySummary } from './party-summary.ts'

interface PartyPlanProps {
  /**
   * The encounter's present level, proposed where the characters have no single known level in
   * common.
   */
  level: number
  /** The encounter's own campaign is the open one. */
  isCampaignOpen: boolean
  /**
   * Chooses between the two hints shown while the campaign isn't open; it doesn't switch the
   * button by itself.
   */
  isPersonal: boolean
  isClosed: boolean
  onUse: (plan: Pick<Encounter, 'partySize' | 'level'>) => void
}

/** Plans the encounter for the characters who are with the party, once the DM has looked at them. */
export function PartyPlan({ level, isCampaignOpen, isPersonal, isClosed, onUse }: PartyPlanProps) {
  const { ready } = useLedgerState()
  const party = useLedgerValue(partyPurses) ?? []
  // Without the open campaign the list is empty, which is also what disables the button: the
  // ledger would show another campaign's people.
  const characters = isCampaignOpen ? characterLevels(party) : []
  // Undefined while no review is open. Both values are replaced together, so whoever changes one
  // has to pass the other along.
  const [review, setReview] = useState<{ chosen: readonly string[]; level: number }>()
  const [isUsed, setUsed] = useState(false)
  const begin = () => {
    setUsed(false)
    // An unknown level counts as a value of its own here. Levels 3, 3 and 3 leave one entry, so 3
    // is proposed; 3, 3 and unknown leave two, so the encounter's level is. If all are unknown,
    // the one entry is undefined and the encounter's level is taken as well.
    const [first, ...others] = new Set(characters.map((character) => character.level))
    const common = others.length === 0 ? first : undefined
    // Everybody is ticked at first, and pressing the button again during a review starts over from
    // here.
    setReview({ chosen: characters.map(({ id }) => id), level: common ?? level })
  }
  return (
    <section className="builder-party" aria-label="Current party planning">
      <Button
        variant="secondary"
        aria-expanded={review !== undefined}
        disabled={isClosed || characters.length === 0}
        onClick={begin}
      >
        <FantasyIcon ui="Party" size={20} className="fantasy-icon--plain" /> Use current party
      </Button>
      {!isCampaignOpen && (
        <p className="small hint">
          {isPersonal
            ? 'Account-only drafts use manual party size and level. Import this encounter into an active campaign to review that party.'
            : 'Resume this encounter’s campaign to review its current character levels. The manual planning fields remain available.'}
        </p>
      )}
      {isCampaignOpen && ready && characters.length === 0 && (
        <p className="small hint">
          No campaign characters are available for this preview. Enter party size and level below.
        </p>
      )}
      <p role="status" className="small">
        {isUsed &&
          'Reviewed party size and common level applied to this encounter draft. Save to keep them; difficulty and generator choices remain unchanged.'}
      </p>
      {review && isCampaignOpen && (
        <PartyReview
          characters={characters}
          {...review}
          change={setReview}
          onCancel={() => setReview(undefined)}
          onUse={(plan) => {
            // The plan is handed on before the review closes; the status line then says what was
            // applied until the next review begins.
            onUse(plan)
            setReview(undefined)
            setUsed(true)
          }}
        />
      )}
    </section>
  )
}

/**
 * Kept outside the component, so that each render passes the same function to the ledger hook.
 */
const partyPurses = (table: CampaignTable) => table.purses.filter((purse) => isInParty(table, purse))

interface PartyReviewProps {
  characters: ReturnType<typeof characterLevels>
  /**
   * Ids rather than characters: the summary matches them against the present list, so somebody who
   * has left since is no longer counted.
   */
  chosen: readonly string[]
  level: number
  change: (review: { chosen: readonly string[]; level: number }) => void
  onUse: PartyPlanProps['onUse']
  onCancel: () => void
}

function PartyReview({ characters, chosen, level, change, onUse, onCancel }: PartyReviewProps) {
  const { valid, partySize, mixedLevels, unknownLevels, non2014 } = xpPartySummary(characters, chosen, level)
  const part = useRef<HTMLDivElement>(null)
  // Newer browsers answer with a promise, which React would call at the end if it were returned.
  useEffect(() => {
    // The panel opens below the button and may lie out of sight. The empty dependency list scrolls
    // once on opening, so ticking a box doesn't move the page, and `nearest` moves it no further
    // than needed.
    part.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <div ref={part} className="builder-review">
      <h4 className="font-semibold">Review participating characters</h4>
      <p className="small hint">
        Select participants, then deliberately apply a party size and common planning level. Character sheets are
        unchanged.
      </p>
      <div>
        {characters.map((character) => (
          <CheckboxRow
            key={character.id}
            label={`${character.name} · ${character.level ? `Level ${character.level}` : 'Level unavailable'} · ${character.edition ?? 'Edition unavailable'}`}
            checked={chosen.includes(character.id)}
            onChange={(isChosen) =>
              change({
                level,
                chosen: [...chosen.filter((id) => id !== character.id), ...(isChosen ? [character.id] : [])],
              })
            }
          />
        ))}
      </div>
      <FormEntry label="Reviewed common level">
        <NumberInput min={1} max={20} value={level} onChange={(value) => change({ chosen, level: value })} />
      </FormEntry>
      <p className="small">
        {partySize} selected · common planning level {level}
      </p>
      {mixedLevels && (
        <p className="small">
          Selected characters have mixed levels. Choose the common level for this advisory estimate yourself; levels are
          not averaged.
        </p>
      )}
      {unknownLevels && (
        <p className="small">
          Some current levels are unavailable. Review their sheets and choose the common level manually.
        </p>
      )}
      {non2014 && (
        <p className="small">Some sheets use 2024 or custom rules. The estimate remains D&amp;D 2014 guidance.</p>
      )}
      <div className="actions">
        <Button disabled={!valid} onClick={() => onUse({ partySize, level })}>
          Use reviewed party size &amp; level
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          Cancel party review
        </Button>
      </div>
    </div>
  )
}
