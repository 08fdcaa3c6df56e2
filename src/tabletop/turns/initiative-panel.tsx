/*
 * Draws the side panel that lists who acts when in the fight on a map, and lets the DM pass turns
 * from it. The footer's buttons hand a change, nextTurn or previousTurn, to useTurnSteps, which
 * applies it to the newest body it knows, saves that and reads the encounter back. DmOrder makes
 * its rows from the encounter and the table, PlayerOrder from the order in the fight, and Order
 * draws both. What is on screen comes from the fight prop, so a passed turn shows once that prop
 * brings it.
 */
import { clsx } from 'clsx'
import { useEffect, useRef, useState } from 'react'
import { encounterDetailPoller, encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { isSameTurn, useReadTurn } from '#ledger/encounters/use-read-turn.ts'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Encounter } from '#model/records/encounters/encounter.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { encounterOfToday } from '#model/rules/encounters/encounter-of-today.ts'
import { encounterChangedElsewhere } from '#model/rules/encounters/merge-encounter.ts'
import { saidBySheet, sheetNote } from '#model/rules/encounters/party-combatants.ts'
import { nextTurn, previousTurn } from '#model/rules/encounters/turns.ts'
import { onePress } from '#platform/one-press.ts'
import { useAction } from '#shell/use-action.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import { MissingFighters } from './missing-fighters.tsx'
import { type MapFight, type SeenEncounter, useEncounterOnMap } from './use-map-fight.ts'
import './turns.css'

interface InitiativePanelProps {
  map: MapRecord
  table: CampaignTable
  isDm: boolean
  fight: MapFight
  /** Opens what starts an encounter here, and ends it. */
  openControls: () => void
  onClose: () => void
}

/** Who acts when in the fight on this map. */
export function InitiativePanel({ map, table, isDm, fight, openControls, onClose }: InitiativePanelProps) {
  // Both buttons share this one step and its lock: a press on Previous turn while Next turn is
  // being saved does nothing.
  const { step, isBusy, fault } = useTurnSteps(fight)
  const { encounter } = fight
  const isOff = isBusy || encounter?.status !== 'active' || encounter.body.combatants.length === 0
  return (
    <SidePanel
      id="map-initiative"
      title="Initiative"
      closeLabel="Close initiative"
      className="map-initiative"
      onClose={onClose}
      footer={
        isDm &&
        encounter && (
          <>
            <Button variant="secondary" disabled={isOff} onClick={() => step(previousTurn)}>
              Previous turn
            </Button>
            <Button disabled={isOff} onClick={() => step(nextTurn)}>
              Next turn
            </Button>
            <div className="map-initiative-ways">
              <ArrowLink href={`/encounters?encounter=${encodeURIComponent(encounter.id)}`}>Full tracker</ArrowLink>
              <LinkButton onClick={openControls}>Encounter map controls</LinkButton>
            </div>
          </>
        )
      }
    >
      {isDm && <MissingFighters {...{ map, table, fight }} />}
      {isDm ? <DmOrder {...{ map, table, fight, openControls }} /> : <PlayerOrder fight={fight} />}
      <ErrorLine>{fault}</ErrorLine>
    </SidePanel>
  )
}

/** Passes the turn. What is typed in the tracker meanwhile stays. */
function useTurnSteps({ encounter }: MapFight) {
  // Set at once, while isBusy reaches the buttons only with the next render; a press in between is
  // turned away by this.
  const isRunning = useRef(false)
  /** What was saved last: the next press may come before it is read again. */
  const saved = useRef<Pick<SeenEncounter, 'id' | 'revision' | 'body'>>(undefined)
  const { isBusy, whileBusy, fault, setFault } = useAction()
  // The body that this panel's last step made. It is compared while rendering, so that a turn
  // passed here can be told from one that came from the tracker.
  const [own, setOwn] = useState<Encounter>()
  const isRead = useReadTurn(encounter?.body, !isSameTurn(encounter?.body, own))
  const step = async (change: (now: Encounter) => Encounter) => {
    // A press is dropped without a word if a save still runs or the turn on screen doesn't count
    // as read yet. Otherwise, a press meant for one turn could pass the next, which had just
    // arrived.
    if (!encounter || isRunning.current || !isRead()) return
    const { current } = saved
    // After a save at revision 4, the saved copy holds 5 while the prop may still say 4; stepping
    // from the prop would make the same turn again. Once the prop has 5 too, 5 > 5 is false and
    // the prop counts.
    const isAhead = current?.id === encounter.id && current.revision > encounter.revision
    const { id, revision, body } = isAhead ? current : encounter
    const next = change(body)
    isRunning.current = true
    setOwn(next)
    setFault('')
    await whileBusy(async () => {
      try {
        // The body that the step started from goes along: what differs between the two is this
        // step, and nothing else was touched here.
        await encounterRequest('encounters/save', { id, revision, encounter: next, before: body })
        // Stands in if the save went through but reading it back fails, so that this isn't told as
        // an unsaved turn. Saved at 7, it says 8, and the next press prefers it to an encounter
        // still shown at 7.
        const guess = { id, revision: revision + 1, body: next }
        // Read again: others' changes may lie beneath, and what is on its way here may know those, but not this turn.
        saved.current = await encounterRequest('encounters/detail', { id }).catch(() => guess)
      } catch (error) {
        const text = failureText(error, 'The turn was not saved.')
        // The conflict is known by its text alone, so failureText has to pass that message on
        // unchanged.
        const isLate = text === encounterChangedElsewhere
        setFault(
          isLate
            ? 'The encounter changed meanwhile. Look at the order and try again.'
            : `${text} Refresh the tracker and try again.`,
        )
        encounterDetailPoller.refresh(id)
      }
    })
    // Reached after a failed save as well, since the catch above keeps the error; a lock left on
    // would make all later presses vain.
    isRunning.current = false
  }
  // The lock ends with the save, so a slow second tap would get past it; onePress is what makes a
  // double tap one step.
  return { step: (change: (now: Encounter) => Encounter) => void onePress(() => step(change)), isBusy, fault }
}

type DmOrderProps = Pick<InitiativePanelProps, 'map' | 'table' | 'fight' | 'openControls'>

/**
 * The first case that holds wins, and their order matters: a fight on another map is told before
 * anything about this one. Then come no encounter here, one still being read, one that can't be
 * read, and the order itself.
 */
function DmOrder({ map, table, fight, openControls }: DmOrderProps) {
  const { encounter, fault, isBound } = fight
  const { combat, maps } = readWorld(table.journal.world)
  const there = combat && combat.mapId !== map.id ? findById(maps, combat.mapId) : undefined
  const { value: elsewhere, fault: unread } = useEncounterOnMap(there && combat?.encounterId)
  // A failed reading ends the wait, too. With nothing known of the other fight, the cases of this
  // map follow.
  if (there && !elsewhere && !unread) return <p role="status">Reading the encounter…</p>
  if (there && elsewhere && elsewhere.status !== 'awarded')
    return (
      <>
        <p>
          {elsewhere.body.name} is fought on another map.{' '}
          <ArrowLink href={`/maps?map=${encodeURIComponent(there.id)}`}>Open {there.name}</ArrowLink>
        </p>
        {/* One fight stands on a map at a time: a group that fights elsewhere waits here until it has left. */}
        <div className="map-panel-actions">
          <Button variant="outline" onClick={openControls}>
            Encounter map controls
          </Button>
        </div>
      </>
    )
  if (!isBound)
    return (
      <>
        <p>No encounter is running on this map.</p>
        <div className="map-panel-actions">
          <Button onClick={openControls}>Start encounter here</Button>
        </div>
      </>
    )
  if (!encounter && !fault) return <p role="status">Reading the encounter…</p>
  // Only a fault without an encounter takes the list's place. If the encounter is known, the list
  // stays and the fault stands below it.
  if (!encounter)
    return (
      <>
        <ErrorLine>{fault}</ErrorLine>
        <div className="map-panel-actions">
          <Button variant="outline" onClick={openControls}>
            Encounter map controls
          </Button>
        </div>
      </>
    )
  const { round, name, combatants, activeId } = encounterOfToday(encounter, table)
  return (
    <>
      <p className="small hint">
        Round {round} · {name}
      </p>
      {combat?.phase === 'active' && !combat.showPlayers && (
        <p>
          Players don’t see this fight. To show it, return to exploration in the encounter map controls, and start it
          here again.
        </p>
      )}
      {combatants.length > 0 && combatants.every(({ initiative }) => initiative === null) && (
        <p>Enter what everybody rolled in the full tracker.</p>
      )}
      <Order
        rows={combatants.map((combatant) => ({
          ...combatant,
          active: combatant.id === activeId,
          note: sheetNote(saidBySheet(table.purses, combatant)),
        }))}
      />
      <ErrorLine>{fault}</ErrorLine>
    </>
  )
}

/**
 * That the DM shows no combat comes before a fault or a wait. A fault alone doesn't take away an
 * order that is already known: it is told below the list.
 */
function PlayerOrder({ fight: { isOn, isReading, order, fault } }: Pick<InitiativePanelProps, 'fight'>) {
  const { joined } = useRoomLink()
  if (joined && !isOn) return <p>The DM is not showing combat on this map.</p>
  const failure = fault && <ErrorLine>Initiative unavailable. Check the connection status.</ErrorLine>
  if (isReading) return <p role="status">Reading the turn order…</p>
  if (!order) return failure || <p>Initiative is shown in a shared campaign while the DM runs combat.</p>
  const { round, status, entries } = order
  const rows = entries.map(({ tokenId, label, own, ...rest }) => ({
    ...rest,
    id: tokenId,
    name: own ? `${label} (you)` : label,
  }))
  return (
    <>
      <p className="small hint">
        Round {round}
        {status !== 'active' && ` · ${status}`}
      </p>
      {rows.length === 0 ? <p>No combatants are revealed on this map yet.</p> : <Order rows={rows} />}
      <p className="small hint mt-3">
        Only your party and combatants revealed on the map are listed; their order follows the DM&apos;s tracker.
      </p>
      {failure}
    </>
  )
}

interface OrderRow {
  id: string
  name: string
  /**
   * Null is drawn as a dash, whereas 0 is shown as a number.
   */
  initiative: number | null
  active: boolean
  /** Players know only their own. */
  hp?: number | undefined
  maxHp?: number | undefined
  /** What the sheet says beside it, if anything. */
  note?: string
}

function Order({ rows }: { rows: readonly OrderRow[] }) {
  const list = useRef<HTMLOListElement>(null)
  // The effect hangs on this id and not on the rows, which are new at each render. So the list
  // scrolls when somebody else acts, and stays where the reader left it meanwhile.
  const acting = rows.find(({ active }) => active)?.id
  useEffect(() => {
    list.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' })
  }, [acting])
  return (
    <ol ref={list} className="map-order" aria-label="Turn order">
      {rows.map(({ id, name, initiative, active, hp, maxHp, note }) => (
        <li key={id} aria-current={active || undefined}>
          <span>{initiative ?? '–'}</span>
          <span className="name">
            {name}
            {note && <small className="hint"> {note}</small>}
          </span>
          <span className={clsx('map-order-hits', hp === 0 && 'is-down')}>
            {hp !== undefined && (
              <>
                {maxHp === undefined ? hp : `${hp} / ${maxHp}`} <small>HP</small>
              </>
            )}
          </span>
        </li>
      ))}
    </ol>
  )
}
