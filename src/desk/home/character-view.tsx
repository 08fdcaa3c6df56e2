/*
 * Shows the character sheets and, once the ledger is ready, what the campaign holds for the same
 * character. One choice, made at the top, goes to both parts, so the sheet and the belongings
 * change together. The campaign part matches that choice to the characters of the seat, and hands
 * the purse it finds on to the coins, goods and imported sheet below.
 */
import { useMemo } from 'react'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { useLedgerState, useSeat, useTable } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { goodsWorth } from '#model/rules/party/wealth.ts'
import { InventoryPanel } from '#party/inventory/inventory-panel.tsx'
import { PortraitPicker } from '#party/purses/portrait-picker.tsx'
import { CharacterSheets } from '#party/sheet/character-sheets.tsx'
import { CharacterSheetSummary, importedFace } from '#party/sheet/import/character-sheet-summary.tsx'
import { ImportedSheetReadout } from '#party/sheet/import/imported-sheet-readout.tsx'
import { useChosenCharacter } from '#party/sheet/use-chosen-character.ts'
import { useSheetLibrary } from '#party/sheet/use-sheet-library.ts'
import { RoomStatusLine } from '#shell/connection/room-status-line.tsx'
import { runWithContextGuard } from '#shell/drafts/context-guard.ts'
import { FeatureLink } from '#shell/features/feature-link.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { Select } from '#ui/controls/select.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { CoinStack } from '#ui/money/coin-stack.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { GuideOffer } from '../guide/guide-offer.tsx'
import { Handouts } from './handouts.tsx'
import './character-view.css'

/** A player's character: the sheet, and below it what the campaign knows of it. */
export function CharacterView() {
  // Without this check, a table that isn't there yet would read as having no character assigned.
  const { ready } = useLedgerState()
  const library = useSheetLibrary()
  const choice = useChosenCharacter(library)
  return (
    <>
      <CharacterSheets library={library} {...choice} />
      {ready && <InCampaign {...choice} />}
    </>
  )
}

/**
 * `chosen` is the id of a sheet, not of a purse, so each purse id goes through `partySheetId`
 * before the two are compared or a new one is chosen.
 */
function InCampaign({ chosen, choose }: ReturnType<typeof useChosenCharacter>) {
  const { purseIds } = useSeat()
  const table = useTable()
  // The order is that of the table, not of the seat, and it decides who comes first when no purse
  // matches the choice. Purses of other kinds are left out even if the seat lists them.
  const own = (table?.purses ?? []).filter(({ id, kind }) => kind === 'character' && purseIds.includes(id))
  // An account's sheet may be open that isn't of this campaign.
  const purse = own.find(({ id }) => partySheetId(id) === chosen) ?? own[0]
  // With no character of their own, `own[0]` is undefined too, so this covers an empty seat as
  // well as ids that the campaign doesn't know.
  if (!table || !purse)
    return (
      <section className="content">
        <h2 className="heading">Device campaign</h2>
        <p>No character is assigned to this browser on this device.</p>
      </section>
    )
  return (
    <section aria-labelledby="in-campaign" className="content belongings">
      <div className="section-head">
        <h2 className="heading" id="in-campaign">
          Campaign inventory & imported sheet
        </h2>
        {own.length > 1 && (
          <Select
            aria-label="Character"
            options={own}
            value={purse.id}
            onChange={(value) => {
              // The options carry purse ids, so picking Ben gives his purse id, which has to
              // become a sheet id before `choose` can take it.
              const id = partySheetId(value)
              // The change is handed over as a callback, so the guard decides whether and when it
              // runs. Until `chosen` changes, the select goes on showing the current character.
              runWithContextGuard(() => choose(id))
            }}
          />
        )}
        <GuideOffer />
      </div>
      <Belongings key={purse.id} purse={purse} table={table} />
      <Handouts />
    </section>
  )
}

/**
 * Its caller keys it by purse id: another character mounts it afresh, and nothing typed or opened
 * inside is carried over from the one before.
 */
function Belongings({ purse, table }: { purse: Purse; table: CampaignTable }) {
  const { id, coins } = purse
  // The panel gets the same array until the holdings or the character change, not a new one with
  // each render.
  const holdings = useMemo(() => table.holdings.filter(({ purseId }) => purseId === id), [table.holdings, id])
  // A character may have no imported sheet. The name then comes from the purse, as it does when
  // the imported name is empty, and the line for class and race stays empty and hidden.
  const imported = importedFace(table, purse)
  const coin = coinsToCopper(coins)
  // This takes the holdings of the whole table and picks by id itself. Coins are turned into
  // copper above so that the three rows of worth share one unit.
  const { item, property } = goodsWorth(table.holdings, id)
  return (
    <>
      <div className="belongings-owner">
        <div>
          <h3 className="subheading">{imported?.name || purse.name}</h3>
          <p className="small hint empty:hidden">
            {[imported?.classLevel, imported?.race].filter(Boolean).join(' · ')}
          </p>
          <RoomStatusLine />
        </div>
        <PortraitPicker purse={purse} />
      </div>
      <div className="belongings-goods">
        <div className="sheet" data-tone="paper">
          <div className="belongings-coins">
            <CoinStack coins={coins} />
          </div>
          <dl className="lines mt-2">
            {Object.entries({ Coin: coin, Items: item, Property: property }).map(([label, copper]) => (
              <FactRow key={label} label={label}>
                <Worth copper={copper} />
              </FactRow>
            ))}
          </dl>
          <div className="mt-3 flex flex-wrap items-center gap-2">
            <AppLink href="/party?action=give" className={buttonClass()}>
              Give
            </AppLink>
            <AppLink href="/market" className={buttonClass('secondary')}>
              Sell
            </AppLink>
            <FeatureLink feature="bank">Request loan</FeatureLink>
          </div>
        </div>
        <InventoryPanel holdings={holdings} />
      </div>
      <FoldSection title="Character sheet" hint="The 2014 sheet, if one was imported.">
        {imported ? (
          <div className="sheet" data-tone="paper">
            <ImportedSheetReadout sheet={imported} />
          </div>
        ) : (
          <p>No 2014 sheet yet.</p>
        )}
        <CharacterSheetSummary purseId={id} face={false} />
      </FoldSection>
    </>
  )
}
