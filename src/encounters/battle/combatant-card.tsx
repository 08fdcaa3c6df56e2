import { Check, Minus, Plus } from 'lucide-react'
import { type ClipboardEvent, createContext, type KeyboardEvent, memo, useContext, useRef, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { reportCommand } from '#ledger/run.ts'
import { useLedgerValue, useTable } from '#ledger/use-ledger.ts'
import { findById, indexOfId } from '#model/base/index-of-id.ts'
import { attempt } from '#model/base/refusal.ts'
import { type Combatant, hurt } from '#model/records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '#model/records/encounters/encounter.ts'
import { withRating } from '#model/rules/encounters/encounter-xp.ts'
import { hitTempHp, tellSheet } from '#model/rules/encounters/party-combatants.ts'
import { giveTurn, withoutCombatants } from '#model/rules/encounters/turns.ts'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { onePress } from '#platform/one-press.ts'
import { withoutLineEnds } from '#platform/printed-lines.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { pastedNames } from '#shell/pasted-lines.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { NumberInput } from '#ui/controls/number-input.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { Select } from '#ui/controls/select.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { HeardHitPoints } from '#ui/heard-hit-points.tsx'
import { LastHit } from '#ui/last-hit.tsx'
import { useFullTotal } from '#ui/use-full-total.ts'
import { creaturesIn } from '../builder/parse-statblock.ts'
import { FormEntry } from '../form-entry.tsx'

/** How many hit points a press takes or gives, on every card. Cards don't draw anew when it changes, only their scales. */
export const HitPointStep = createContext<{
  step: number
  setStep: (step: number) => void
  lastHits: LastHits
  setLastHits: (hits: LastHits) => void
}>({ step: 1, setStep: () => undefined, lastHits: {}, setLastHits: () => undefined })

/**
 * What the last typed amount took from each combatant, or gave where it is below 0; often less than was typed. It is spent
 * once somebody types what is left of the `whole`.
 */
export type LastHits = Readonly<Record<string, { taken: number; whole: number }>>

const wholeOf = ({ hp, taken = 0 }: Pick<Combatant, 'hp' | 'taken'>) => hp + taken

const mostHp = 1_000_000

type Edit = (edit: (combatant: Combatant) => Partial<Combatant>) => void

/** What a statblock out of a book tells, or the names of a list. */
function pastedFighters(event: ClipboardEvent<HTMLInputElement>): Partial<Combatant>[] | undefined {
  const creatures = attempt(() => creaturesIn(withoutLineEnds(event.clipboardData.getData('text/plain')), randomId))
  return typeof creatures === 'string' ? pastedNames(event)?.map((name) => ({ name })) : creatures
}

interface CombatantCardProps {
  combatant: Combatant
  /** What the sheet says, where that is another number. */
  saidHp: Pick<Combatant, 'hp' | 'maxHp'> | undefined
  /** Temporary hit points, which only the sheet has. */
  tempHp: number
  saidConditions: string
  isActing: boolean
  isLocked: boolean
  nameFieldId: string
  change: OpenEncounter['change']
  play: OpenEncounter['play']
}

/** Before a fight, rolls are called out one after the other, and between two of their fields lies all of a card. */
function goToNextRoll({ key, currentTarget: field }: KeyboardEvent<HTMLInputElement>): void {
  if (key !== 'Enter') return
  const fields = [...(field.closest('.battle-roster')?.querySelectorAll<HTMLElement>('[enterkeyhint=next]') ?? [])]
  fields[fields.indexOf(field) + 1]?.focus()
}

/** Everything about one combatant, with what a fight needs most on top. */
export const CombatantCard = memo(function CombatantCard(props: CombatantCardProps) {
  const { combatant, saidHp, tempHp, saidConditions, isActing, isLocked, nameFieldId, change, play } = props
  const { id, name, side, hp, maxHp, ac, initiative, conditions, joinedAs } = combatant
  const full = useFullTotal()
  /** Their maximum, if they were unhurt when their hit points began to be typed: more of those is another maximum. */
  const [wholeAt, setWholeAt] = useState<number>()
  const editBy =
    (make: OpenEncounter['change']): Edit =>
    (next) =>
      make((now) => ({
        ...now,
        combatants: now.combatants.map((other) => (other.id === id ? { ...other, ...next(other) } : other)),
      }))
  const [edit, editPlayed] = [editBy(change), editBy(play)]
  return (
    <fieldset className="combatant-card" disabled={isLocked} data-tone={isActing ? 'paper' : undefined}>
      <h4 className="combatant-name">
        {name} {hp === 0 && <span className="hint">· 0 HP</span>}
      </h4>
      <Scales combatant={combatant} edit={editPlayed} />
      {tempHp > 0 && (
        <p className="small">
          {tempHp} temporary HP on the sheet go first. <HitTempHp combatant={combatant} edit={editPlayed} />
        </p>
      )}
      {saidConditions && <p className="small">On the sheet: {saidConditions}</p>}
      {saidHp && (
        <p className="small">
          The sheet says {saidHp.hp} of {saidHp.maxHp} HP.{' '}
          <LinkButton
            // With their whole: who joined with an empty sheet, or was a bear until now, has another one.
            onClick={() => editPlayed(() => ({ hp: saidHp.hp, maxHp: saidHp.maxHp }))}
          >
            Take this number
          </LinkButton>
          <TellSheet {...combatant} />.
        </p>
      )}
      <div className="form-entries">
        <FormEntry label="Conditions" width="all">
          <TextInput
            maxLength={500}
            placeholder="Prone, frightened, concentration…"
            value={conditions}
            onChange={(conditions) => edit(() => ({ conditions }))}
          />
        </FormEntry>
        <FormEntry label="HP">
          <NumberInput
            isVital
            max={wholeAt === undefined ? maxHp : mostHp}
            aria-invalid={hp > maxHp}
            value={hp}
            onFocus={() => setWholeAt(hp === maxHp ? maxHp : undefined)}
            onChange={(value) => edit((now) => ({ hp: value, maxHp: Math.max(wholeAt ?? now.maxHp, value) }))}
          />
        </FormEntry>
        <FormEntry label="Max HP">
          <NumberInput
            min={1}
            max={mostHp}
            value={maxHp}
            onFocus={() => {
              // Those that were typed just before are what a wounded one has left.
              full.onFocus(hp, wholeAt ?? maxHp)
              setWholeAt(undefined)
            }}
            onChange={(value) => edit((now) => ({ maxHp: value, hp: full.follow(now.hp, now.maxHp, value) }))}
          />
        </FormEntry>
        <FormEntry label="AC">
          <NumberInput max={100} value={ac} onChange={(value) => edit(() => ({ ac: value }))} />
        </FormEntry>
        <FormEntry label="Initiative">
          <NumberInput
            nullable
            min={-1000}
            max={1000}
            step="any"
            placeholder="Not rolled"
            enterKeyHint="next"
            onKeyUp={goToNextRoll}
            value={initiative ?? undefined}
            onChange={(value) => edit(() => ({ initiative: value ?? null }))}
          />
        </FormEntry>
        <FormEntry label="Name" width="half">
          <TextInput
            id={nameFieldId}
            required
            aria-invalid={name === ''}
            maxLength={120}
            value={name}
            onPaste={(event) => {
              const pasted = joinedAs === undefined && pastedFighters(event)
              if (!pasted) return
              event.preventDefault()
              const fighters = pasted.map((one, at) => {
                return { ...combatant, ...one, side, initiative, id: at === 0 ? id : randomId() }
              })
              change((now) => {
                const others = now.combatants.filter((other) => other.id !== id)
                const joining = fighters.slice(0, mostCombatants - others.length)
                return withCombatants({ ...now, combatants: others }, joining, indexOfId(now.combatants, id))
              })
            }}
            onChange={(name) => edit(() => ({ name }))}
          />
        </FormEntry>
        <FormEntry label="Side" width="half">
          <Select
            options={{ enemy: 'Enemy', ally: 'Ally / player' }}
            value={side}
            onChange={(side) => edit(() => ({ side }))}
          />
        </FormEntry>
      </div>
      <NameOnMap id={id} name={name} />
      <div className="relative -mb-2">
        <Notes combatant={combatant} edit={edit} change={change} />
        <button
          type="button"
          className="combatant-turn"
          aria-pressed={isActing}
          onClick={() => play((now) => giveTurn(now, id))}
        >
          {isActing && <Check className="ico" aria-hidden />}
          {isActing ? 'Current turn' : 'Set active'}
        </button>
      </div>
    </fieldset>
  )
})

/** Where the DM counts the party's wounds, its players read them, and the next fight begins with them. */
function TellSheet(fighter: Combatant) {
  const table = useTable()
  const command = table && tellSheet(table, fighter)
  if (!command) return null
  return (
    <>
      {' or '}
      <LinkButton onClick={() => void reportCommand(command, {})}>write {command.sheet.hp} there</LinkButton>
    </>
  )
}

/** Temporary hit points take a hit as far as they go; the fight counts the rest of it. */
function HitTempHp({ combatant: { id, name, hp }, edit }: { combatant: Combatant; edit: Edit }) {
  const { step } = useContext(HitPointStep)
  const purses = useLedgerValue((table) => table.purses)
  const command = purses && hitTempHp(purses, id, step)
  if (!command) return null
  const { before, sheet } = command
  const lost = before.tempHp - sheet.tempHp
  const rest = Math.min(hp, step - lost)
  const andRest = rest > 0 ? ` and ${rest} HP` : ''
  const hit = (by: number) => edit((now) => hurt(now, by))
  const undo = () => {
    hit(-rest)
    void reportCommand({ ...command, before: sheet, sheet: before }, {})
  }
  const take = async () => {
    if (await reportCommand(command, { text: `${name} lost ${lost} temporary HP${andRest}`, undo })) hit(rest)
  }
  return (
    <LinkButton onClick={() => void take()}>
      Take {lost} of them{andRest}
    </LinkButton>
  )
}

/** A new name is the figure's, too, and so one that players read, though they don't see the tracker. */
function NameOnMap({ id, name }: Pick<Combatant, 'id' | 'name'>) {
  const label = useLedgerValue(({ journal }) => {
    const figures = journal.world?.maps.flatMap(({ visible, tokens = [] }) => (visible ? tokens : []))
    return figures?.find(({ combatantId, visibility }) => combatantId === id && visibility === 'party')?.label
  })
  // A figure that had another name keeps it.
  const [shared, setShared] = useState<string>()
  if (label === name && shared !== name) setShared(name)
  return (
    <p role="status" className="small">
      {label !== undefined && label === shared && label !== name && (
        <span className="block pt-2">
          Once saved, players read this name on the map. What only you should know goes under “Stats, notes & source”.
        </span>
      )}
    </p>
  )
}

/** What is taken on the left, what is given on the right, and how much between them. */
function Scales({ combatant, edit }: { combatant: Combatant; edit: Edit }) {
  const { id, name, hp, maxHp } = combatant
  const { step, setStep, lastHits, setLastHits } = useContext(HitPointStep)
  const part = useRef<HTMLDivElement>(null)
  const { taken = 0, whole } = lastHits[id] ?? {}
  const count = (by: number) => {
    if (reportFault(part.current)) return
    const hit = () => edit((now) => hurt(now, by))
    // One by one, a thumb counts the points, and takes them back so.
    if (step === 1) hit()
    // More than one was rolled for one hit: a hasty thumb means it once.
    else
      void onePress(async () => {
        hit()
        const taken = hp - hurt(combatant, by).hp
        if (taken !== 0) setLastHits({ ...lastHits, [id]: { taken, whole: wholeOf(combatant) } })
      })
  }
  const takeBack = () => {
    edit((now) => hurt(now, -taken))
    setLastHits({ ...lastHits, [id]: { taken: 0, whole: 0 } })
  }
  return (
    <div ref={part} className="combatant-scales" role="group" aria-label={`${name}: hit points`}>
      <button type="button" className="loss" onClick={() => count(step)}>
        <Minus className="ico" aria-hidden />
        Damage
      </button>
      <FormEntry label="HP adjustment">
        <NumberInput isTotal={false} min={1} max={1_000_000} value={step} onChange={setStep} />
      </FormEntry>
      <button type="button" className="gain" onClick={() => count(-step)}>
        <Plus className="ico" aria-hidden />
        Heal
      </button>
      <LastHit lost={whole === wholeOf(combatant) ? taken : 0} onTakeBack={takeBack} />
      <HeardHitPoints name={name} hp={hp} max={maxHp} />
    </div>
  )
}

interface NotesProps {
  combatant: Combatant
  edit: Edit
  change: OpenEncounter['change']
}

/** Whether the DM reads what creatures can do. Then it stands open for the next one as well. */
let isReading = false

/** Long notes are drawn only once somebody reads them. */
function Notes({ combatant, edit, change }: NotesProps) {
  const { id, name, cr, xp, initiativeBonus, notes, source } = combatant
  const [beginsOpen] = useState(() => isReading && notes !== '')
  const [wasOpen, setWasOpen] = useState(beginsOpen)
  const remove = async () => {
    let left: { before: Encounter; after: Encounter } | undefined
    change((before) => {
      const after = withoutCombatants(before, new Set([id]))
      // It may be done again, on top of what another window did.
      if (findById(before.combatants, id)) left = { before, after }
      return after
    })
    const comeBack = (now: Encounter) => {
      if (!left || findById(now.combatants, id)) return now
      const { before, after } = left
      // Whose turn it was has it again, unless the fight went on.
      const { activeId, round } = now.activeId === after.activeId && now.round === after.round ? before : now
      const combatants = now.combatants.toSpliced(indexOfId(before.combatants, id), 0, combatant)
      return { ...now, activeId, round, combatants }
    }
    toastWithActions(`${name} removed`, { id: 'combatant-removed', undo: () => change(comeBack) })
  }
  return (
    <Disclosure
      variant="inline"
      className="combatant-notes encounter-fold"
      summary="Stats, notes & source"
      open={beginsOpen}
      onToggle={({ currentTarget: { open } }) => {
        isReading = open
        if (open) setWasOpen(true)
      }}
    >
      {wasOpen && (
        <>
          <div className="form-entries">
            <FormEntry label="CR">
              <NumberInput
                max={30}
                step={0.125}
                inputMode="decimal"
                value={cr}
                onChange={(value) => edit((now) => withRating(now, value))}
              />
            </FormEntry>
            <FormEntry label="XP">
              <NumberInput max={1_000_000} value={xp} onChange={(value) => edit(() => ({ xp: value }))} />
            </FormEntry>
            <FormEntry label="Initiative modifier" width="half">
              <NumberInput
                min={-100}
                max={100}
                value={initiativeBonus}
                onChange={(value) => edit(() => ({ initiativeBonus: value }))}
              />
            </FormEntry>
            <FormEntry label="Actions & notes" width="all">
              <TextArea
                grows
                className="max-h-[50svh]"
                maxLength={16_000}
                value={notes}
                onChange={(notes) => edit(() => ({ notes }))}
              />
            </FormEntry>
          </div>
          <div className="combatant-source">
            <p className="small hint">{source}</p>
            <Button variant="remove" onClick={() => void onePress(remove)}>
              Remove combatant
            </Button>
          </div>
        </>
      )}
    </Disclosure>
  )
}
