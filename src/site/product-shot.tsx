import { clsx } from 'clsx'
import { type ProductShotName, productShotAlts, productShotPhoneVariant, productShotSize } from './product-shots.ts'

interface ProductShotProps {
  name: ProductShotName
  /** Pasted in with a paper edge, or ruled. */
  tone?: 'paper' | 'ink'
  /** An inset has a narrower edge. */
  size?: 'full' | 'inset'
}

/** A picture of the application, framed. */
export function ProductShot({ name, tone = 'paper', size = 'full' }: ProductShotProps) {
  const phone = productShotPhoneVariant(name)
  const look = clsx('site-shot', tone === 'ink' && 'site-shot--ink', size === 'inset' && 'site-shot--inset')
  return (
    <figure className={clsx(look, name === 'phone-home' && 'site-shot--phone')}>
      <picture>
        {phone && <source media="(width < 43.75rem)" srcSet={`/product/${phone}.webp`} {...productShotSize(phone)} />}
        <img
          src={`/product/${name}.webp`}
          alt={productShotAlts[name]}
          {...productShotSize(name)}
          loading="lazy"
          decoding="async"
        />
      </picture>
    </figure>
  )
}
