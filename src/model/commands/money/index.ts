import { buy } from './buy.ts'
import { coinSplit } from './coin-split.ts'
import { give } from './give.ts'
import { ledgerVoid } from './ledger-void.ts'
import { buyListing } from './listing.ts'
import { loan, loanDecision } from './loan.ts'
import { paymentDecision, paymentRequest } from './payment-request.ts'
import { post } from './post.ts'
import { restock } from './restock.ts'
import { saleSplit } from './sale-split.ts'
import { sell } from './sell.ts'
import { coinExchange, setCoins } from './set-coins.ts'

/** Everything that moves money and goods between purses, shops and the market. */
export const moneyCommands = [
  buy,
  sell,
  buyListing,
  give,
  post,
  setCoins,
  coinExchange,
  coinSplit,
  saleSplit,
  restock,
  loan,
  loanDecision,
  paymentRequest,
  paymentDecision,
  ledgerVoid,
] as const
