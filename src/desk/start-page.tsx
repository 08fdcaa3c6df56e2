import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { ledgerActions, useLedgerState, useLedgerValue } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { charismaScore } from '#model/rules/prices/negotiator.ts'
import { shopPriceBreakdown } from '#model/rules/prices/shop-price-breakdown.ts'

/** The campaign's first shop and who pays there. */
export function StartPage() {
  const { ready, fault } = useLedgerState()
  const purses = useLedgerValue((table) => table.purses)
  const shop = useLedgerValue((table) => table.shops[0])
  const [chosen, setChosen] = useState<string>()
  const payer =
    purses?.find((purse) => purse.id === chosen) ?? purses?.find((purse) => purse.kind === 'party') ?? purses?.[0]

  if (fault) return <Page>{fault}</Page>
  if (!ready) return <Page>Opening your campaign…</Page>
  if (!purses || !shop || !payer) return <Page>This campaign has no shop yet.</Page>
  return (
    <Page>
      <label className="block">
        Who pays{' '}
        <select value={payer.id} onChange={(event) => setChosen(event.target.value)}>
          {purses.map((purse) => (
            <option key={purse.id} value={purse.id}>
              {purse.name}: {formatCopper(coinsToCopper(purse.coins))}
            </option>
          ))}
        </select>
      </label>
      <Counter shop={shop} payer={payer} />
    </Page>
  )
}

function Page({ children }: { children: React.ReactNode }) {
  return (
    <main className="mx-auto grid max-w-2xl gap-4 p-4">
      <h1 className="text-2xl font-semibold">Coinreckoner</h1>
      {children}
    </main>
  )
}

function Counter({ shop, payer }: { shop: Shop; payer: Purse }) {
  const stock = useLedgerValue((table) => table.stock)
  const lines = stock?.filter((line) => line.shopId === shop.id) ?? []
  return (
    <section aria-labelledby="shop">
      <h2 id="shop" className="text-xl">
        {shop.name}
      </h2>
      <ul>
        {lines.map((line) => (
          <Offer key={line.id} line={line} shop={shop} payer={payer} />
        ))}
      </ul>
    </section>
  )
}

function Offer({ line, shop, payer }: { line: StockLine; shop: Shop; payer: Purse }) {
  const sheets = useLedgerValue((table) => table.sheets) ?? []
  const { unit } = shopPriceBreakdown(shop, line.copper, charismaScore(payer, sheets))
  const { commandId, renew } = useCommandId(`${payer.id} ${line.id} ${unit}`)
  const [outcome, setOutcome] = useState('')
  const outOfReach = line.quantity === 0 || unit > coinsToCopper(payer.coins)

  async function buy() {
    try {
      const expect = { unit, name: line.name }
      await ledgerActions.command({
        kind: 'buy',
        id: commandId,
        stockId: line.id,
        purseId: payer.id,
        quantity: 1,
        expect,
      })
      renew()
      setOutcome('Purchase recorded.')
    } catch (error) {
      setOutcome(error instanceof Error ? error.message : String(error))
    }
  }

  return (
    <li className="flex min-h-14 items-center gap-4 border-b border-white/15">
      <span className="grow">
        {line.name} <small className="opacity-75">{line.quantity === null ? '' : `${line.quantity} left`}</small>
        <small role="status" className="block">
          {outcome}
        </small>
      </span>
      <span>{formatCopper(unit)}</span>
      <button
        type="button"
        className="min-h-11 rounded border px-4 disabled:opacity-50"
        disabled={outOfReach}
        onClick={() => void buy()}
      >
        Buy
      </button>
    </li>
  )
}
