import { type ReactNode, Suspense, useEffect, useEffectEvent, useReducer, useRef, useState } from 'react'
import { clsx } from 'clsx'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { cutText } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { planForParty } from '#model/rules/encounters/party-plan.ts'
import type { CombatPresentation } from '#model/records/world/combat-presentation.ts'
import type { MapCamera } from '#model/records/world/map-point.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { defaultMapForPlace } from '#model/rules/maps/place-maps.ts'
import { askPrompt } from '#platform/dialogs.ts'
import { onePress } from '#platform/one-press.ts'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { useDraftGuard } from '#shell/drafts/use-draft-guard.ts'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useAction } from '#shell/use-action.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { SidePanel } from '../frame/side-panel.tsx'
import type { MapSlots } from '../map-slots.ts'
import { MissingFighters } from '../turns/missing-fighters.tsx'
import { type MapFight, useEncounterOnMap } from '../turns/use-map-fight.ts'
import {
  type EncounterPlan,
  finishOpening,
  returnToExploration,
  startedNotice,
  startSavedEncounter,
} from './encounter-transition.ts'
import { FallenTokens } from './fallen-tokens.tsx'
import { encounterOn, useUnfinishedEncounters } from './use-unfinished-encounters.ts'
import './encounter.css'

interface MapCombatWorkspaceProps {
  table: CampaignTable
  map: MapRecord
  fight: MapFight
  /** Where it was opened on the map, if a point was meant. */
  here: MapCamera | undefined
  currentView: () => MapCamera
  openMap: (mapId: string, view?: MapCamera) => void
  Tracker: MapSlots['Tracker']
  onClose: () => void
}

/** Takes an encounter onto a map, and the table back from there. Initiative, hit points and loot stay in the tracker. */
export function MapCombatWorkspace(props: MapCombatWorkspaceProps) {
  const { table, map, fight, here, currentView, openMap, Tracker, onClose } = props
  const { combat, maps } = readWorld(table.journal.world)
  const { run, isOff, isBusy, isWaiting, error, notice } = useSteps()
  const [isTracking, setTracking] = useState<boolean>()
  /** The fight that has just left its map: the table may be on another one by now. */
  const [lastId, setLastId] = useState<string>()
  const goTo = useNextMap(map, openMap, isBusy)
  const { value: bound } = useEncounterOnMap(combat?.encounterId ?? lastId ?? map.encounterId)
  const isActive = combat?.phase === 'active'
  // Whoever closed the panel to look at the map is back for the next hit.
  if (isTracking === undefined && isActive && combat.mapId === map.id && bound && bound.status !== 'awarded')
    setTracking(true)
  const showsTracker = combat !== undefined && isTracking === true && Tracker !== undefined
  // The tracker in which its loot was given stays until it is closed.
  const isOver = bound?.status === 'awarded' && !showsTracker
  const standing = isOver ? undefined : combat
  const [news, hear] = useReducer((count: number) => count + 1, 0)
  // While the map is open here, the next fight is prepared in another window.
  useEffect(() => subscribeWorkspaceEvents(({ kind }) => kind === 'data' && hear()), [])
  const list = useUnfinishedEncounters(`${standing?.id} ${news}`)
  const { plan, setPlan } = usePlan({ table, map, isHere: here !== undefined, encounters: list.encounters })

  const open = (step: () => ReturnType<typeof finishOpening>, mapId: string | undefined) =>
    run(async () => {
      const { isDone, notice: told } = await step()
      if (isDone && mapId !== undefined) {
        goTo({ mapId })
        setTracking(true)
      }
      return told
    })
  const leave = (from: CombatPresentation) =>
    run(async () => {
      const { isDone, notice: told } = await returnToExploration(from)
      if (isDone) {
        setTracking(false)
        setLastId(from.encounterId)
        setPlan({ encounterId: standing?.encounterId ?? '' })
        // Who went on to another map wants to fight there.
        if (map.id === from.mapId) goTo({ mapId: from.returnMapId, view: from.returnCamera })
      }
      return told
    })
  const create = async () => {
    const opener = document.activeElement
    const name = await askPrompt({
      title: 'New encounter',
      label: 'Encounter name',
      defaultValue: list.nextName(map),
      confirmLabel: 'Create encounter',
      validate: (text) => (text.trim() ? undefined : 'Name the encounter.'),
    })
    if (name === null) return
    await run(async () => {
      const begun = captureSeatContext()
      const encounter = { ...newEncounter(planForParty(getWholeTable())), name: cutText(name.trim(), 120) }
      const id = await createEncounter(begun.code, encounter)
      assertSeatContext(begun)
      list.add(encounter.name, id)
      setPlan({ encounterId: id })
      return `Created ${encounter.name}. Add creatures in the tracker or with Add creatures here.`
    }, opener)
  }

  const sharesMap = plan.showPlayers && plan.map?.visible === false
  const start = () => {
    const returnTo = { mapId: map.id, view: here ?? currentView() }
    return open(() => startSavedEncounter({ ...plan, sharesMap, returnTo }), plan.map?.id)
  }
  const outcome = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!error && !notice) return
    // On a phone, it stands below what can be seen.
    outcome.current?.scrollIntoView({ block: 'nearest' })
    // The button that was pressed may be gone.
    if (document.activeElement === document.body) outcome.current?.focus({ preventScroll: true })
  }, [error, notice])
  return (
    <SidePanel
      title="Encounter"
      closeLabel="Close encounter panel"
      className={clsx('map-encounter', showsTracker && 'map-encounter--tracker')}
      onClose={onClose}
      footer={
        !standing && (
          <Button disabled={isOff} onClick={() => void start()}>
            {sharesMap ? 'Share this map and start' : 'Start saved encounter here'}
          </Button>
        )
      }
    >
      <section aria-label="Encounter map workspace">
        {!standing && bound && <FallenTokens fight={bound} />}
        {!standing && <h3 className="name">Start encounter here</h3>}
        {isOver && combat && (
          <>
            <p className="small">{bound.body.name} is over, and its loot is given.</p>
            <div className="map-panel-actions">
              <Button variant="outline" disabled={isOff} onClick={() => void leave(combat)}>
                Return to exploration
              </Button>
            </div>
          </>
        )}
        {standing ? (
          <Standing
            title={
              bound && map.id !== standing.mapId
                ? `${bound.body.name} · ${findById(maps, standing.mapId)?.name}`
                : bound?.body.name
            }
            isActive={isActive}
            isHere={map.id === standing.mapId}
            isShort={showsTracker}
          >
            {!(showsTracker && isActive && map.id === standing.mapId) && (
              <Button
                variant={isActive ? 'secondary' : 'primary'}
                disabled={isOff}
                onClick={() => void open(() => finishOpening(standing), standing.mapId)}
              >
                {isActive ? 'Open battle map' : 'Finish opening battle map'}
              </Button>
            )}
            {Tracker && (
              <Button
                variant={showsTracker ? 'ghost' : isActive ? 'primary' : 'secondary'}
                disabled={isBusy}
                aria-expanded={showsTracker}
                onClick={() => runWithContextGuard(() => setTracking(!isTracking))}
              >
                {isTracking ? 'Close tracker' : 'Open encounter tracker'}
              </Button>
            )}
            <Button
              variant={showsTracker ? 'ghost' : 'outline'}
              disabled={isOff}
              onClick={() => runWithContextGuard(() => void leave(standing))}
            >
              {isActive ? 'Return to exploration' : 'Cancel prepared map transition'}
            </Button>
          </Standing>
        ) : (
          <PlanFields plan={plan} setPlan={setPlan} maps={maps} encounters={list.encounters ?? []}>
            <Button variant="ghost" className="map-encounter-new" disabled={isOff} onClick={() => void create()}>
              New encounter…
            </Button>
          </PlanFields>
        )}
        <MissingFighters {...{ map, table, fight }} />
        <div ref={outcome} tabIndex={-1} className="map-encounter-outcome small">
          <ErrorLine>{error || list.fault}</ErrorLine>
          {/* That the fight started is old once somebody acts. */}
          <p role="status">{notice === startedNotice && bound?.body.activeId ? '' : notice}</p>
          {isWaiting && <p>Resolve or submit pending campaign actions before continuing the transition.</p>}
        </div>
      </section>
      {showsTracker && (
        <Suspense fallback={<p role="status">Opening tracker…</p>}>
          <Tracker key={combat.encounterId} id={combat.encounterId} />
        </Suspense>
      )}
    </SidePanel>
  )
}

interface StandingProps {
  /** Which encounter it is, and where, unless that is in view; undefined until it is read. */
  title: string | undefined
  isActive: boolean
  /** On the map that the DM looks at. */
  isHere: boolean
  /** Beside the tracker, the ways on are enough. */
  isShort: boolean
  children: ReactNode
}

/** How far the encounter has come onto its map, and the ways on. */
function Standing({ title, isActive, isHere, isShort, children }: StandingProps) {
  const actions = <div className="map-panel-actions">{children}</div>
  if (isShort) return actions
  return (
    <>
      <hgroup>
        <h3 className="small hint font-normal">Encounter map</h3>
        {title && <p className="font-semibold">{title}</p>}
      </hgroup>
      <p className="small">
        {!isActive &&
          'Preparation saved. Finish opening the battle map after sync; an already started encounter will not start again.'}
        {isActive &&
          (isHere
            ? 'The encounter map is open. Use the existing tracker for initiative, HP, conditions and loot review.'
            : 'To fight on here, return to exploration and start the encounter on this map. Only one fight stands on the maps at a time: run a second one in Encounters.')}
      </p>
      {actions}
      <p className="small hint">
        Returning does not conclude combat, award loot or advance time. Conclude and review loot in the tracker when
        ready.
      </p>
    </>
  )
}

type Plan = Omit<EncounterPlan, 'returnTo'>

interface PlanInput {
  table: CampaignTable
  map: MapRecord
  /** A point of this map was meant. */
  isHere: boolean
  encounters: readonly EncounterSummary[] | undefined
}

/** What the DM chooses before an encounter starts. Another map, or another way to show it, has to be confirmed anew. */
function usePlan({ table, map, isHere, encounters = [] }: PlanInput) {
  const { maps } = readWorld(table.journal.world)
  const here = () => ({
    here: map.id,
    ...onMap(isHere || map.type === 'battle' ? map : (battleMapOf(maps, map) ?? map)),
  })
  const [chosen, choose] = useState(() => ({
    encounterId: '',
    ...here(),
    showPlayers: true,
  }))
  // The panel stays open while the DM turns to other maps: what starts here starts, and is shared, on the one in view.
  if (chosen.here !== map.id) choose({ ...chosen, ...here() })
  const { here: _, mapId, encounterId, ...choices } = chosen
  const running = encounters.filter(({ status }) => status === 'active')
  // What the DM began in the tracker waits for its map. The fight of a group that is elsewhere has one.
  const waiting =
    running.length === 1 ? running.find((one) => !maps.some((other) => encounterOn(other, [one]))) : undefined
  const usual = encounterOn(map, encounters) ?? waiting
  const plan: Plan = {
    ...choices,
    map: findById(maps, mapId),
    // One that is over can't be chosen any more.
    encounterId: chosenOrOnly(encounters, encounterId, usual?.id)?.id ?? '',
  }
  const setPlan = ({ map: next, mode, ...rest }: Partial<Plan>) =>
    choose((last) => ({ ...last, ...(next && onMap(next)), ...(mode && { mode, scaleConfirmed: false }), ...rest }))
  return { plan, setPlan }
}

const onMap = ({ id, grid, tabletop }: MapRecord) => ({
  mapId: id,
  mode: grid ? ('grid' as const) : ('theatre' as const),
  // Squares that came by themselves, and that nobody sees, leave nothing to measure.
  scaleConfirmed: tabletop?.gridHidden === true,
})

const battleMapOf = (maps: readonly MapRecord[], { locationId }: MapRecord) =>
  locationId === null ? undefined : defaultMapForPlace(maps, locationId, 'battle')

interface PlanFieldsProps {
  plan: Plan
  setPlan: (change: Partial<Plan>) => void
  maps: readonly MapRecord[]
  encounters: readonly EncounterSummary[]
  /** The way to an encounter that isn't there yet. */
  children: ReactNode
}

function PlanFields({ plan, setPlan, maps, encounters, children }: PlanFieldsProps) {
  const { map, mode } = plan
  const { field, tick } = inputsFor(plan, setPlan)
  return (
    <>
      <SelectField
        label="Saved encounter"
        aria-label="Saved encounter to start"
        none="Choose an encounter"
        options={encounters.map(({ id, name, status }) => ({ value: id, label: `${name} · ${status}` }))}
        {...field('encounterId')}
      />
      {children}
      <SelectField
        label="Encounter map"
        options={byName(maps).map(({ id, name, visible }) => ({
          value: id,
          label: `${name}${!visible ? ' · DM only' : ''}`,
        }))}
        value={map?.id}
        onChange={(value) => setPlan({ map: findById(maps, value) })}
      />
      <SelectField
        label="Combat presentation"
        options={[
          { value: 'theatre', label: 'Keep map view · theatre of the mind' },
          { value: 'grid', label: 'Use this map’s calibrated grid', disabled: !map?.grid },
        ]}
        {...field('mode')}
      />
      <p className="small hint">
        Existing token positions and fog remain. Import the saved roster through “Combat token”; enemies remain private
        until you reveal them.
        {map && !map.grid && ' This map has no grid yet: “Grid & scale” adds one.'}
      </p>
      <ArrowLink href="/encounters">Prepare or create an encounter</ArrowLink>
      <CheckboxRow label="Show this scene to players after the encounter starts" {...tick('showPlayers')} />
      {/* Beside the refusal of whoever leaves it out, also on a phone. */}
      {mode === 'grid' && map?.grid && (
        <CheckboxRow
          label={`I reviewed ${map.grid.feetPerTile} ft per tile on ${map.name}`}
          {...tick('scaleConfirmed')}
        />
      )}
    </>
  )
}

/** The focus comes back to the control that it began with. */
type Run = (action: () => Promise<string>, control?: Element | null) => Promise<void>

/** Takes one step at a time and tells in place how it went. */
function useSteps() {
  const { joined, live, viewOnly, pending = 0 } = useRoomLink()
  const running = useRef(false)
  const { isBusy, fault: error, carryOut } = useAction()
  const [notice, setNotice] = useState('')
  useDraftGuard(isBusy, 'encounter map transition')
  // By turns, it is usual that something waits for the end of one.
  const isWaiting = joined && live && pending > 0
  const isOff = isBusy || viewOnly === true || isWaiting
  const run: Run = async (action, control) => {
    // A second press can come before the first one has been drawn.
    if (running.current || isOff) return
    running.current = true
    setNotice('')
    const otherwise = 'The transition could not finish. Its saved preparation is retained.'
    await carryOut(async () => setNotice(await onePress(action)), otherwise, control)
    running.current = false
  }
  return { error, notice, run, isBusy, isOff, isWaiting }
}

/** Goes to another map once everything is settled: until then, leaving would ask whether it may be lost. */
function useNextMap(map: MapRecord, openMap: MapCombatWorkspaceProps['openMap'], isBusy: boolean) {
  const [next, setNext] = useState<{ mapId: string; view?: MapCamera }>()
  const go = useEffectEvent(() => {
    setNext(undefined)
    if (next && (next.mapId !== map.id || next.view)) openMap(next.mapId, next.view)
  })
  useEffect(() => {
    if (!next || isBusy) return undefined
    const frame = requestAnimationFrame(() => go())
    return () => cancelAnimationFrame(frame)
  }, [next, isBusy])
  return setNext
}
