/*
 * Loads the campaign's saved encounters when asked, lets one be chosen, and turns its fighters
 * into a change of the map. Placing and refreshing both go through loadDetail, so a roster is
 * built from a freshly fetched encounter and not from what was last shown. Placing gives the form
 * an action to save, while the two plain buttons run through carryOut and share its busy state and
 * error line. Once the roster is placed, a toast may offer the next step for the party.
 */
import { useState } from 'react'
import type { EncounterDetail, EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { randomId } from '#contract/cryptography.ts'
import { encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { encounterOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { hasTurns } from '#model/rules/encounters/turns.ts'
import { mapWithRoster } from '#model/rules/maps/encounter-roster.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { bringPartyAlong } from '../groups/bring-party.ts'

/** On a phone, the panel ends above what was asked for. */
const toTop = (part: HTMLElement | null) => part?.scrollIntoView({ block: 'start' })

/** Brings those who fight in a saved encounter onto the map. */
export function EncounterRoster({ map, table }: { map: MapRecord; table: CampaignTable }) {
  // Stays empty until the button is pressed. The choice of encounters needs this list, but the
  // actions below need only a chosen id, so a map that already has an encounter can be used
  // without loading it.
  const [encounters, setEncounters] = useState<readonly EncounterSummary[]>([])
  // Starts with the encounter the map is tied to. An empty string means that none is chosen, and
  // hides the form, the refresh button and the link.
  const [chosen, choose] = useState(map.encounterId ?? '')
  const [detail, setDetail] = useState<EncounterDetail>()
  const { isBusy, fault: error, carryOut } = useAction()

  // The answer is filtered by the same code that was asked with, so encounters of another campaign
  // don't get into the list. Each load replaces the list as a whole.
  const load = async () => {
    const { code } = captureSeatContext()
    const answer = await encounterRequest('encounters', { code })
    setEncounters(answer.encounters.filter((encounter) => encounter.code === code))
  }
  // The seat is captured before the request and checked after it, because it can change while the
  // answer is on its way. Only when that check and the comparison of campaign codes have passed is
  // the detail stored. It is returned as well, since submit needs it at once and the state holds
  // it only from the next render.
  const loadDetail = async () => {
    const begun = captureSeatContext()
    const answer = await encounterRequest('encounters/detail', { id: chosen })
    assertSeatContext(begun)
    must(answer.code === begun.code, "Resume this encounter's campaign before placing its roster.")
    const today = { ...answer, body: encounterOfToday(answer, table) }
    setDetail(today)
    return today
  }
  // Fetches first, so that the status tested is the current one: an encounter awarded in the
  // meantime is refused before any change to the map is built.
  const submit = async () => {
    const { id, status, body } = await loadDetail()
    // That of the last fight is still chosen on its map.
    must(status !== 'awarded', `${body.name} is over. Load the campaign encounters, and choose the next one.`)
    // Both maps come from the same prop, so they differ only by what the roster adds or changes.
    // randomId is handed over as a function, which lets the rule draw ids as it needs them.
    return {
      kind: 'map-save' as const,
      mapId: map.id,
      before: map,
      // Reinforcements come without the dead who were cleared away.
      map: mapWithRoster(table, map, id, body.combatants.filter(hasTurns), randomId),
    }
  }
  // Runs after the form is done. Without a next step from bringPartyAlong, no toast appears.
  const tellOfOldTokens = () => {
    const next = bringPartyAlong(map.id)
    if (next) toastWithActions(`Everybody fights on ${map.name}`, { next })
  }
  return (
    <FoldSection title="Use encounter roster">
      <div className="map-forms">
        <Button
          variant="secondary"
          className="justify-self-start"
          disabled={isBusy}
          onClick={() => void carryOut(load, 'Could not load encounters.')}
        >
          Load campaign encounters
        </Button>
        {encounters.length > 0 && (
          <div ref={toTop}>
            <SearchSelectField
              label="Map encounter"
              value={chosen}
              options={[
                { value: '', label: 'Choose encounter' },
                ...encounters.map(({ id, name, status }) => ({ value: id, label: `${name} · ${status}` })),
              ]}
              onChange={(id) => {
                choose(id)
                // Otherwise the round and active fighter of the former encounter would stand under
                // the newly chosen one until the next refresh.
                setDetail(undefined)
              }}
            />
          </div>
        )}
        <ErrorLine>{error}</ErrorLine>
        {chosen && (
          <>
            <WorldActionForm
              label="Place encounter roster"
              variant="secondary"
              edit={null}
              submit={submit}
              onDone={tellOfOldTokens}
            >
              <p className="small hint">
                Imports token names and identities from the saved encounter. Players see the party’s characters at once;
                all others start DM-only: choose each token to share it or link it to a character/ship. HP, initiative,
                conditions and loot stay in the encounter.
              </p>
            </WorldActionForm>
            <Button
              variant="secondary"
              className="justify-self-start"
              disabled={isBusy}
              onClick={() => void carryOut(loadDetail, 'Could not refresh encounter.')}
            >
              Refresh encounter turn
            </Button>
            {detail && <p role="status">{turnText(detail)}</p>}
            <ArrowLink href={`/encounters?encounter=${encodeURIComponent(chosen)}`}>Open encounter tracker</ArrowLink>
          </>
        )}
      </div>
    </FoldSection>
  )
}

function turnText({ status, body: { name, round, activeId, combatants } }: EncounterDetail): string {
  // An active id that matches no combatant reads as "None selected". With round 3 and the id of a
  // fighter named Mira, the line says "round 3 · active: Mira".
  const active = findById(combatants, activeId ?? '')?.name ?? 'None selected'
  return `Saved encounter: ${name} · ${status} · round ${round} · active: ${active}. Save tracker changes, then refresh here.`
}
