import { type Expression, type SqlBool, sql } from 'kysely'

/** Whether a column has this text anywhere, without case. What stands for any text in a pattern stands for itself. */
export function contains(column: Expression<string>, text: string): Expression<SqlBool> {
  const pattern = `%${text.toLowerCase().replaceAll(/[%_!]/g, '!$&')}%`
  return sql<SqlBool>`lower(${column}) like ${pattern} escape '!'`
}
