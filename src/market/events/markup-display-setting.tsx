/*
 * Tells the DM how players currently see black-market markup and offers the button that switches
 * it. The command's own `before` serves as the current mode, so the text and the command can't
 * disagree.
 */
import { useLedger } from '#ledger/whole-ledger.ts'
import { markupLabels } from '#model/rules/prices/black-market.ts'
import { toggleBlackMarketMarkup } from '#model/rules/visibility/toggle-commands.ts'
import { WorldActionButton } from '#shell/world-action-form.tsx'

/**
 * An entry without a finite limit is described by the limit before it, so it can't come first:
 * limits 25 and Infinity give "up to 25%" and "over 25%".
 */
const labelsText = markupLabels
  .map(([atMost, label], place) =>
    Number.isFinite(atMost) ? `${label} (up to ${atMost}%)` : `${label} (over ${markupLabels[place - 1]?.[0]}%)`,
  )
  .join(', ')

/** Whether players read black-market markups in words or as percentages. */
export function MarkupDisplaySetting() {
  const command = toggleBlackMarketMarkup(useLedger().journal)
  const mode = command.before
  const isPercent = mode === 'percentages'
  return (
    <div className="grid gap-3">
      <p>
        Players see black-market markup as <strong>{mode}</strong>, e.g. {isPercent ? '+50%' : 'Pricey'}. You always see
        the percent.
      </p>
      <p className="small hint">Descriptions by markup over list: {labelsText}.</p>
      <WorldActionButton input={command}>
        {isPercent ? 'Show descriptions to players' : 'Show percentages to players'}
      </WorldActionButton>
    </div>
  )
}
