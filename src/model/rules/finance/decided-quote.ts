import type { DowntimeQuote } from '../../records/finance/downtime-quote.ts'
import { settledLines } from './pending-downtime.ts'

/**
 * What a quote keeps once its days are applied or cancelled: the lines that the history tells. The rest only served to
 * find out whether anything had changed. It would stay in the campaign for ever, and a year of single days would fill it.
 */
export function decidedQuote(quote: DowntimeQuote): DowntimeQuote {
  return { loans: [], rules: [], lines: settledLines(quote), balances: [] }
}
