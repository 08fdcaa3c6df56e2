/*
 * Explains, behind a fold, which receipts the fairness totals take in, and offers a link that
 * leads there. Link and fold share one anchor, so the link works on a page that draws both. The
 * texts are fixed and take nothing from the totals: whoever changes how loot is counted has to
 * change the words here as well. A second part, on the gap and on who sees what, is added on
 * request.
 */
import { TextLink } from '#shell/links/text-link.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'

/**
 * Both the link's target and the fold's anchor; spelling it differently in one of them would break
 * the jump.
 */
const anchorId = 'what-counts'

/**
 * Leads within the page, so WhatCounts has to be drawn on the same page for the link to arrive.
 */
export function WhatCountsLink() {
  return <TextLink href={`#${anchorId}`}>What counts?</TextLink>
}

/** Which money and goods are loot, and which aren't. */
export function WhatCounts({ details = false }: { details?: boolean }) {
  // The details stay out unless asked for; the fairness overview draws the fold without them.
  return (
    <FoldSection title="What counts?" hint="Coins and items received as loot" anchorId={anchorId}>
      <div className="fairness-counts">
        <div>
          <h3 className="caps">Counts</h3>
          <ul>
            <li>
              <strong>Coin splits</strong>: each character's share, and leftover copper a character was given. Splits
              from a party fund or an encounter only.
            </li>
            <li>
              <strong>Encounter awards</strong>: coins sent to a character (one purse or split) and items given straight
              to a character, at the value set in the loot review.
            </li>
            <li>
              <strong>Treasure pool resolutions</strong>: each item awarded, at its value when the DM resolved it. This
              includes “DM's choice” awards.
            </li>
            <li>
              <strong>Reversals</strong> of any of these subtract what they cancel.
            </li>
          </ul>
        </div>
        <div>
          <h3 className="caps">Does not count</h3>
          <ul>
            <li>Purchases, sales, trades, NPC barter and exchange offers.</li>
            <li>
              Give between characters, and splitting a character's own coins (that loot was already counted once).
            </li>
            <li>Wages, loans, payments, downtime income and DM coin adjustments.</li>
            <li>Items recorded with Add loot or edited on a sheet.</li>
            <li>Party funds, the treasure pool itself, NPCs and characters away from the party.</li>
          </ul>
        </div>
        <p>
          Values are the ones recorded at the time: a potion claimed at 50 gp stays 50 gp even if its price changes
          later. Older encounter items that were awarded before values were recorded count as 0 cp and are listed so you
          can see them. Nothing here moves money or items; it reads the receipts you already have.
        </p>
        {details && <Details />}
      </div>
    </FoldSection>
  )
}

/**
 * Puts the comparison into words: against an average of 100 gp, a total of 70 gp is 30 gp behind.
 * The table and its foot word the same rules on averages and absence, so these sentences have to
 * change together with theirs.
 */
function Details() {
  return (
    <>
      <div>
        <h3 className="caps">The gap</h3>
        <p>
          The gap compares a character's total with the average of everyone currently travelling with the party, for the
          same period. A character who joined later starts behind for “Campaign to date”; choose a single session to
          compare like with like (its average uses that session's party).
        </p>
      </div>
      <div>
        <h3 className="caps">Who sees what</h3>
        <ul>
          <li>
            DM: every party character, characters away from the party (not compared), former characters and the
            not-counted lines.
          </li>
          <li>
            Players travelling with the party: every party character's totals and counted receipts; their own
            not-counted lines.
          </li>
          <li>A player away from the party: only their own totals and receipts.</li>
          <li>NPCs and party funds never appear.</li>
        </ul>
      </div>
    </>
  )
}
