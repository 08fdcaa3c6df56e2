import Bag from '~icons/game-icons/swap-bag'
import Adventurer from '~icons/game-icons/swordwoman'
import Kobold from '~icons/game-icons/velociraptor'
import './campaign-loading.css'

/** An adventurer after a kobold with the party's purse: something to look at while a campaign loads. */
export function CampaignLoadingChase() {
  return (
    <div className="chase" aria-hidden>
      <i className="chase-streak" />
      <i className="chase-streak" />
      <i className="chase-streak" />
      <span className="chase-runner chase-adventurer">
        <i className="chase-dust" />
        <Adventurer className="chase-figure" />
      </span>
      <span className="chase-runner chase-kobold">
        <i className="chase-dust" />
        <span className="chase-figure">
          <Kobold />
          <Bag className="chase-bag" />
        </span>
      </span>
      <i className="chase-ground" />
    </div>
  )
}
