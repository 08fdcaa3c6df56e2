/*
 * Puts a plus sign before amounts above zero; zero gets none.
 */
import { formatCopper } from '#model/base/money/money-text.ts'

export const signedMoney = (copper: number) => `${copper > 0 ? '+' : ''}${formatCopper(copper)}`
