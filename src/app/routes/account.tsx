import { createFileRoute } from '@tanstack/react-router'
import { useIsLent } from '#ledger/use-is-lent.ts'
import { LentScreen } from '#shell/role/lent-notice.tsx'
import { AccountPage } from '#account/account-page.tsx'

export const Route = createFileRoute('/account')({
  component: function Account() {
    return useIsLent() ? <LentScreen /> : <AccountPage />
  },
})
