/*
 * Plans a repair or an upgrade for one ship, shows what it would take and turns the plan into a
 * `ship-work` command. The choices live in a draft from `useShipDraft`. The quote is worked out
 * from them on each render for display and isn't sent; the command carries only the choices. The
 * whole form is disabled while the ship is not in a yard or there is no purse to pay from.
 */
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { ShipUpgrade } from '#model/records/fleet/ship-config.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import { isInYard } from '#model/rules/fleet/ship-work.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { PurseField } from '../../operations/purse-field.tsx'
import { PropertyCommandForm } from '../../operations/property-command-form.tsx'
import type { ShipProps } from '../ship-management.tsx'
import { useShipDraft } from '../use-ship-draft.ts'
import './yard.css'

/**
 * Holds the choices for both kinds of work at once, so switching `type` back and forth loses
 * neither. Only the half that fits `type` goes into the command.
 */
interface WorkPlan {
  type: 'repair' | 'upgrade'
  /**
   * Id of a part in `stats.components`. It starts empty if the ship has no parts.
   */
  componentId: string
  /**
   * Hit points to restore. The field allows 1 up to what the part lacks, and still 1 for a part
   * that lacks nothing.
   */
  hp: number
  /**
   * Empty while no upgrade is chosen, which blocks submitting an upgrade.
   */
  upgradeKey: string
  payerId: string
  /**
   * Doesn't change the quote, which counts worker days and not calendar days.
   */
  paidWorkers: number
  /** Empty: only those who are paid work. */
  workerId: string
  /**
   * Percent of the worker's downtime, 1 to 100. Sent only together with a `workerId`.
   */
  share: number
}

/** Quotes a repair or an upgrade at the ship's yard, and proposes it. */
export function ShipWorkForm({ holding, vessel }: ShipProps) {
  const seat = useSeat()
  // Without a ledger value the list is empty, which disables the form instead of failing.
  const purses = useLedgerValue((table) => pursesToChoose(table, seat)) ?? []
  const { stats, installed, upgrades } = vessel
  const open = upgrades.filter(({ key }) => !installed.includes(key))
  // Only sets the payer that a fresh plan starts with. If none is found, `payerId` starts as empty
  // text.
  const owner = chosenOrOnly(purses, '', holding.purseId)
  const plan = useShipDraft<WorkPlan>('ship-work', holding.id, {
    type: 'repair',
    componentId: stats.components[0]?.id ?? '',
    hp: 1,
    upgradeKey: open[0]?.key ?? '',
    payerId: owner?.id ?? '',
    paidWorkers: 1,
    workerId: '',
    share: 100,
  })
  const { draft, change } = plan
  const { type, componentId, hp, upgradeKey, payerId, paidWorkers, workerId, share } = draft
  const isRepair = type === 'repair'
  // Undefined for a repair, and also for an upgrade that isn't chosen yet. `workQuote` takes
  // undefined to mean a repair, so the quote below is drawn only for a repair or a found upgrade;
  // otherwise an unchosen upgrade would show a repair's price.
  const upgrade = isRepair ? undefined : upgrades.find(({ key }) => key === upgradeKey)
  const quote = workQuote(vessel, hp, upgrade)
  // Both have to hold: the ship is at a facility, and its state counts as being in a yard.
  const isAshore = vessel.facilityId !== null && isInYard(vessel)
  // An installed key whose definition can't be found is shown as the bare key, so it doesn't
  // vanish from the list.
  const installedNames = installed.map((key) => upgrades.find((one) => one.key === key)?.name ?? key)
  // Picking another part also lowers `hp` to what that part lacks, but not below 1. With 45
  // planned, a part that lacks 20 makes it 20, and an undamaged part makes it 1. Without this the
  // old number could exceed the new maximum.
  return (
    <div className="work-wide yard-work">
      <PropertyCommandForm
        title="Propose ship work"
        look="columns"
        disabled={purses.length === 0 || !isAshore}
        submitDisabled={!isRepair && !upgradeKey}
        edit={plan}
        command={() => ({
          kind: 'ship-work',
          propertyId: holding.id,
          before: plan.before,
          payerId,
          paidWorkers,
          assignments: workerId ? [{ purseId: workerId, share }] : [],
          ...(isRepair ? { componentId, hp } : { upgradeKey }),
        })}
      >
        {!isAshore && (
          <p className="work-wide">
            Place the ship in a repair shipyard or dry storage first, under “Docks, dry storage & shipyards”.
          </p>
        )}
        <SelectField
          label="Ship work type"
          options={{ repair: 'Repair damaged component', upgrade: 'Install upgrade' }}
          {...plan.field('type')}
        />
        {isRepair ? (
          <>
            <SearchSelectField
              label="Repair component"
              value={componentId}
              options={stats.components.map(({ id, name }) => ({
                value: id,
                label: `${name} · ${missingHp(vessel, id)} HP missing`,
              }))}
              onChange={(id) => change({ componentId: id, hp: Math.min(hp, Math.max(1, missingHp(vessel, id))) })}
            />
            <NumberField
              label="HP to repair"
              min={1}
              max={Math.max(1, missingHp(vessel, componentId))}
              {...plan.field('hp')}
            />
          </>
        ) : (
          <SearchSelectField
            label="Ship upgrade"
            {...plan.field('upgradeKey')}
            options={[
              { value: '', label: 'Choose upgrade' },
              ...open.map(({ key, name }) => ({ value: key, label: name })),
            ]}
          />
        )}
        {(isRepair || upgrade) && (
          <p className="work-quote work-wide">
            Quote: <strong>{formatCopper(quote.copper)}</strong> full contractor cost ·{' '}
            <strong>{countOf(quote.days, 'worker day')}</strong> · {quote.gain}
          </p>
        )}
        <PurseField label="Ship work payer" {...plan.field('payerId')} purses={purses} />
        <NumberField label="Paid shipwright workers" max={100} {...plan.field('paidWorkers')} />
        <SearchSelectField
          label="Character repair worker"
          {...plan.field('workerId')}
          options={[{ value: '', label: 'No character labor' }, ...purses.filter(({ kind }) => kind === 'character')]}
        />
        {workerId && <NumberField label="Worker downtime share (%)" min={1} max={100} {...plan.field('share')} />}
        <p className="small hint work-wide">
          Installed upgrades: {installedNames.join(', ') || 'None'}. The DM approves the draft in existing Construction,
          upgrades & downtime work or Review Inbox. Reserved materials and labor share the existing project limits.
          Remote contractors require an authorized property manager.
        </p>
      </PropertyCommandForm>
    </div>
  )
}

/** What the work takes, as the command will quote it. */
function workQuote({ repairCopperPerHp, repairHpPerDay }: Vessel, hp: number, upgrade: ShipUpgrade | undefined) {
  // A repair is paid by the hit point, and its time is rounded up to whole worker days. 45 HP at
  // 10 cp are 450 cp; at 20 HP a day they take 2.25 days, quoted as 3. `repairHpPerDay` must not
  // be 0, and the settings form asks for at least 1.
  if (!upgrade)
    return {
      copper: hp * repairCopperPerHp,
      days: Math.ceil(hp / repairHpPerDay),
      gain: 'configured materials per HP.',
    }
  // An upgrade has its price and days fixed in its definition, so `hp` plays no part in it.
  const { laborCopper, laborDays, cargoWeight, hullHp } = upgrade
  return {
    copper: laborCopper,
    days: laborDays,
    gain: `+${cargoWeight.toLocaleString('en')} lb cargo / +${hullHp.toLocaleString('en')} hull HP.`,
  }
}

/**
 * A part with 155 of 200 HP gives 45. An id that no part has, such as the empty one of a ship
 * without parts, gives 0. Callers that need a limit for a field raise the result to at least 1
 * themselves.
 */
function missingHp({ stats }: Vessel, componentId: string): number {
  const part = stats.components.find(({ id }) => id === componentId)
  return part ? part.maxHp - part.hp : 0
}
