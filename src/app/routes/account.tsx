import { createFileRoute } from '@tanstack/react-router'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { AccountPage } from '#account/account-page.tsx'
import { LentAccount } from '#account/lent-account.tsx'

export const Route = createFileRoute('/account')({
  component: function Account() {
    return useIsLent() ? <LentAccount /> : <AccountPage />
  },
})
