import type { Database } from '../core/data/database.ts'
import { textsOf, type Texts } from '../core/texts.ts'

/** The default names in a new hotel: the group of all users, the category of ideas, and the administrator. */
export function defaultNames({ t }: Texts) {
  const name = t('Hotel administrator', 'user')
  const [givenName = '', ...others] = name.split(' ')
  return {
    everybody: t('Everybody', 'tasks'),
    ideas: t('General', 'ideas'),
    administrator: { name, givenName, surName: others.join(' ') },
  }
}

/** Translates the default names when the hotel file sets another language. Names that users have changed stay. */
export function translateDefaultNames(db: Database, quorlID: number, former: string, language: string) {
  const [before, now] = [defaultNames(textsOf(former)), defaultNames(textsOf(language))]
  db.run(
    'UPDATE groups SET name = ? WHERE quorlID = ? AND isPublic != 0 AND name = ?',
    now.everybody,
    quorlID,
    before.everybody,
  )
  db.run(
    "UPDATE treeNodes SET name = ? WHERE tree = 'ideaCategories' AND quorlID = ? AND name = ?",
    now.ideas,
    quorlID,
    before.ideas,
  )
  const { name, givenName, surName } = now.administrator
  db.run(
    "UPDATE users SET name = ?, givenName = ?, surName = ? WHERE login = 'admin' AND homequorlID = ? AND name = ?",
    name,
    givenName,
    surName,
    quorlID,
    before.administrator.name,
  )
}
