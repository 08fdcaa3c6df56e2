import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'

/**
 * What a quote keeps once its days are applied or cancelled: the lines that the history tells. The rest only served to
 * find out whether anything had changed, and would stay in the campaign for ever.
 */
export function decidedQuote({ lines }: DowntimeQuote): DowntimeQuote {
  return { loans: [], rules: [], lines, balances: [] }
}
