import { type Expression, type SqlBool, sql } from 'kysely'
import { hastyForms, plainText } from '#model/base/search.ts'

const forms = [...hastyForms]
const letters = forms.filter(([, form]) => form.length === 1)
/** Accents, as they are once they were taken apart from their letters. */
const accents = Array.from({ length: 0x1000 }, (_, index) => String.fromCodePoint(0x80 + index)).filter(
  (sign) => plainText(sign) === '',
)
const from = [...letters.map(([letter]) => letter), ...accents].join('')
const to = letters.map(([, form]) => form).join('')

/** `plainText` for PostgreSQL. The embedded database, which has no "normalize", is given that very function for it. */
const plain = (column: Expression<string>) =>
  forms
    .filter(([, form]) => form.length > 1)
    .reduce<Expression<string>>(
      (text, [letter, form]) => sql`replace(${text}, ${letter}, ${form})`,
      sql`translate(lower("normalize"(${column}, 'NFKD')), ${from}, ${to})`,
    )

/** Whether a column has this text anywhere, as searches compare it. What stands for any text in a pattern stands for itself. */
export function contains(column: Expression<string>, text: string): Expression<SqlBool> {
  const pattern = `%${plainText(text).replaceAll(/[%_!]/g, '!$&')}%`
  return sql<SqlBool>`${plain(column)} like ${pattern} escape '!'`
}
