import { Link, type LinkComponentProps, useLocation, useRouter } from '@tanstack/react-router'
import { useMemo } from 'react'
import { askAgain } from '#ui/use-addressed.ts'
import { isSameAddress, readAppUrl, withReturnParam } from './app-paths.ts'

type AppLinkProps = Omit<LinkComponentProps, 'to' | 'search' | 'hash' | 'params' | 'from' | 'href'> & {
  /** A path, or a search or hash relative to the current screen. */
  href: string
  /** The link back to where the user came from: it leaves no trail of its own. */
  returnLink?: boolean
}

/** The link between screens. */
export function AppLink({ href, returnLink = false, ...rest }: AppLinkProps) {
  const router = useRouter()
  const current = useLocation({ select: (location) => location.href })
  // Screens have dozens of links, and reading addresses is most of what drawing one again takes.
  const { target, isAgain } = useMemo(() => {
    const address = withReturnParam(href, current, !returnLink)
    const { pathname, search, hash } = address
    return {
      target: { to: pathname, search: router.options.parseSearch(search), hash: hash.slice(1) },
      // The address is that already, and nothing would follow.
      isAgain: hash !== '' && isSameAddress(address, readAppUrl(current)),
    }
  }, [href, current, returnLink, router])
  return (
    <Link
      {...rest}
      {...target}
      onClick={(event) => {
        rest.onClick?.(event)
        if (isAgain) askAgain(target.hash)
      }}
    />
  )
}
