/*
 * Edits what a provider needs when its trade continues on another screen: a fence, a bank or a
 * place that hires out people. ProviderLinkEditor picks one of three panels by the provider's
 * kind. Loan terms and roles are not saved here; they go up through `onChange` as a new link. The
 * fence panel goes another way and writes to the shop itself as soon as its button is pressed, in
 * two steps that can succeed separately.
 */
import { runCommand } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { clamp } from '#model/base/clamp.ts'
import { derivedId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { BankLoanTerms, HireRole, ServiceLink, ServiceProvider } from '#model/records/places/service-provider.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import { shopBlackMarketPremium } from '#model/rules/prices/black-market.ts'
import { fenceShopPreset } from '#model/rules/services/presets/apply-preset.ts'
import { freeKey } from '#model/rules/services/presets/new-offer.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberField } from '#ui/controls/number-input.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { peopleOptions } from '../people/worker-fields.tsx'
import { CopperField } from './fields.tsx'

interface ProviderLinkEditorProps {
  provider: ServiceProvider
  table: CampaignTable
  /**
   * Receives the complete link, including the parts that the panel didn't touch.
   */
  onChange: (link: ServiceLink) => void
}

/** How a provider trades that leads to another screen. */
export function ProviderLinkEditor({ provider, table, onChange }: ProviderLinkEditorProps) {
  const { kind, link = {}, shopId } = provider
  // Takes no `onChange`, since nothing in the provider's link is altered.
  if (kind === 'fence') return <FencePreset shop={findById(table.shops, shopId)} />
  if (kind === 'bank') return <LoanTerms loan={link.loan} onChange={(loan) => onChange({ ...link, loan })} />
  // Every kind other than fence and bank ends up here, so a kind with terms of its own needs a
  // branch above. Spreading the link keeps a stored loan when the roles change.
  return <HireRoles table={table} roles={link.roles ?? []} onChange={(roles) => onChange({ ...link, roles })} />
}

/** Makes the shop trade like a fence. That happens at once: it is the shop that changes, and not the provider. */
function FencePreset({ shop }: { shop: Shop | undefined }) {
  const { updateShop } = useLedgerActions()
  const { isBusy, error, notice, run } = useCommandForm({
    done: 'Fence preset applied to the shop.',
    failed: "The shop didn't change.",
  })
  // These defaults are for the text when the shop isn't found; the button is disabled then, so
  // they are never sent.
  const { name = 'This shop', blackMarket = false, buyRate = 0 } = shop ?? {}
  const premium = shopBlackMarketPremium(shop ?? {})
  // Two writes in a row: the black market command first, then the shop's own fields. Nothing
  // undoes the first if the second isn't saved, which is why the message asks to apply the preset
  // again.
  const apply = async (changed: Shop) => {
    // Renamed because `blackMarket` already means the shop's present state here, which goes into
    // `before`.
    const { blackMarket: hidden, blackMarketPremium } = fenceShopPreset
    // The time in the id sets a later attempt apart from an earlier one for the same shop.
    // `before` holds the values that the panel was showing.
    const outcome = await runCommand({
      kind: 'shop-black-market',
      id: derivedId(`fence-preset-${changed.id}`, `-${Date.now().toString(36)}`),
      shopId: changed.id,
      before: { hidden: blackMarket, premium },
      hidden,
      premium: blackMarketPremium,
    })
    // Spreads the preset over the whole shop, and passes the shop as it was as the second
    // argument.
    const isSaved = await updateShop({ ...changed, ...fenceShopPreset }, changed)
    must(isSaved, "The shop is on the black market now, but its buy rate wasn't saved. Apply the preset again.")
    return outcome
  }
  return (
    <section className="service-part">
      <h4 className="caps">Fence preset</h4>
      <p className="small hint">
        {name}: black market {blackMarket ? 'on' : 'off'}, premium {premium}, buys at {Math.round(buyRate * 100)}%.
      </p>
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={!shop || isBusy}
        onClick={() => shop && void run(() => apply(shop))}
      >
        Apply to the shop
      </Button>
      <FormMessages error={error} notice={notice} />
      <p className="small hint">
        Sets black market on, premium 1.5 and buy rate 30%. Changes only those three shop fields; edit them after. The
        30% is a house default for a fence (SRD 5.1 “Selling Treasure” gives half for ordinary gear). Selling stays the
        shop's usual sale.
      </p>
    </section>
  )
}

/**
 * Shown while a bank has no loan terms. The first edit stores all four fields, because changes are
 * spread over these.
 */
const noTerms: BankLoanTerms = { rateBps: 0, periodDays: 30, compound: false, maxCopper: 0 }

/** "2.3" is 230 hundredths of a percent, whatever a computer makes of 2.3 × 100; finer fractions are dropped. */
function basisPoints(percent: number): number {
  // 2.3 × 100 gives 229.99999999999997, which truncation alone would make 229. Rounding to six
  // decimals first gives 230, while 2.349 becomes 234.9 and then 234. The upper bound of 100,000
  // equals the field's 1000%.
  return clamp(Math.trunc(Number((percent * 100).toFixed(6))), 0, 100_000)
}

function LoanTerms({
  loan = noTerms,
  onChange,
}: {
  /**
   * Accepts undefined outright, so `link.loan` can be passed as it is and the default steps in.
   */
  loan?: BankLoanTerms | undefined
  onChange: (loan: BankLoanTerms) => void
}) {
  // Binds the fields whose stored value is also the shown one. Interest is wired by hand below, as
  // it is kept in hundredths of a percent and shown in percent.
  const { field, tick } = inputsFor(loan, (changes) => onChange({ ...loan, ...changes }))
  return (
    <div className="service-fields">
      <NumberField
        label="Interest (% per period)"
        max={1000}
        step={0.01}
        value={loan.rateBps / 100}
        onChange={(percent) => onChange({ ...loan, rateBps: basisPoints(percent) })}
      />
      <NumberField label="Period (days)" min={1} max={3650} {...field('periodDays')} />
      <CheckboxRow label="Compound interest" {...tick('compound')} />
      <CopperField
        label="Largest loan (copper)"
        {...field('maxCopper')}
        hint={(copper) => (copper > 0 ? formatCopper(copper) : 'No limit suggested')}
      />
      <p className="small hint service-wide">
        Only starting values for your loan form when a request names this bank. Loan maths, repayment and settlement are
        unchanged. Deposits and money-changing are not offered.
      </p>
    </div>
  )
}

interface HireRolesProps {
  table: CampaignTable
  roles: readonly HireRole[]
  onChange: (roles: HireRole[]) => void
}

function HireRoles({ table, roles, onChange }: HireRolesProps) {
  const people = peopleOptions(table)
  // Looks for the same object, so the role must come from the list being drawn. Clearing the NPC
  // writes undefined over the old id; the 'none' of the select is never stored.
  const change = (role: HireRole, changes: Partial<HireRole>) =>
    onChange(roles.map((each) => (each === role ? { ...each, ...changes } : each)))
  // Adding stops at 20 roles. A new one starts as "Hireling" at 20 copper for a period of 1 day,
  // with a key made with the existing roles at hand, so renaming a role doesn't disturb its row.
  return (
    <section className="service-part">
      <h4 className="caps">Roles for hire</h4>
      {roles.map((role) => (
        <fieldset key={role.key} className="service-group">
          <legend>Role · {role.name}</legend>
          <TextField label="Role name" maxLength={160} value={role.name} onChange={(name) => change(role, { name })} />
          <CopperField
            label="Wage (copper per period)"
            value={role.wageCopper}
            onChange={(wageCopper) => change(role, { wageCopper })}
          />
          <NumberField
            label="Wage period (days)"
            min={1}
            max={3650}
            value={role.periodDays}
            onChange={(periodDays) => change(role, { periodDays })}
          />
          <SearchSelectField
            label="NPC who takes the job (optional)"
            value={role.npcId ?? 'none'}
            options={[{ value: 'none', label: 'None' }, ...people]}
            onChange={(npcId) => change(role, { npcId: npcId === 'none' ? undefined : npcId })}
          />
          <Button
            variant="remove"
            className="justify-self-start"
            onClick={() => onChange(roles.filter((each) => each !== role))}
          >
            Remove {role.name}
          </Button>
        </fieldset>
      ))}
      <Button
        variant="secondary"
        className="justify-self-start"
        disabled={roles.length >= 20}
        onClick={intoNewRow(() =>
          onChange([...roles, { key: freeKey('role', roles), name: 'Hireling', wageCopper: 20, periodDays: 1 }]),
        )}
      >
        Add role
      </Button>
      <p className="small hint">
        A player's Hire proposes the existing staff contract for one of the party's properties, with this role and wage.
        You approve it in the Review Inbox. Hirelings who travel with the party are not offered.
      </p>
    </section>
  )
}
