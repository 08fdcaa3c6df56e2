import { type Purse, removedPurse } from '#model/records/characters/purse.ts'
import { FantasyIcon } from './fantasy-icon.tsx'
import { defaultPortrait, Person } from './person.tsx'

interface AccountPictureProps {
  /** None once it is gone. */
  account: { kind: Purse['kind']; name: string; portrait?: string | undefined } | undefined
  small?: boolean
}

/** Whose money it is: a face, or the chest that several share. They may have a picture, too, such as one of them all. */
export function AccountPicture({ account, small = false }: AccountPictureProps) {
  return account?.kind === 'party' && (account.portrait ?? defaultPortrait) === defaultPortrait ? (
    <FantasyIcon entry={{ name: 'chest' }} size={small ? 28 : 40} />
  ) : (
    <Person name={account?.name ?? removedPurse} portrait={account?.portrait} small={small} />
  )
}
