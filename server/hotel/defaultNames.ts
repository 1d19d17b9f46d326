import type { Database } from '../core/data/database.ts'
import { textsOf, type Texts } from '../core/texts.ts'

/** The default names in a new hotel: the group of all users, the category of ideas, and the administrator. */
export function defaultNames({ t }: Texts) {
  const name = t('Hotel administrator', 'user')
  const [givenName = '', ...otherNames] = name.split(' ')
  return {
    everybody: t('Everybody', 'tasks'),
    ideas: t('General', 'ideas'),
    administrator: { name, givenName, surName: otherNames.join(' ') },
  }
}

/** Translates the default names when the hotel file sets another language. Names that users have changed stay. */
export function translateDefaultNames(db: Database, quorlID: number, previousLanguage: string, language: string) {
  const previousNames = defaultNames(textsOf(previousLanguage))
  const names = defaultNames(textsOf(language))
  db.run(
    'UPDATE groups SET name = ? WHERE quorlID = ? AND isPublic != 0 AND name = ?',
    names.everybody,
    quorlID,
    previousNames.everybody,
  )
  db.run(
    "UPDATE treeNodes SET name = ? WHERE tree = 'ideaCategories' AND quorlID = ? AND name = ?",
    names.ideas,
    quorlID,
    previousNames.ideas,
  )
  const { name, givenName, surName } = names.administrator
  db.run(
    "UPDATE users SET name = ?, givenName = ?, surName = ? WHERE login = 'admin' AND homequorlID = ? AND name = ?",
    name,
    givenName,
    surName,
    quorlID,
    previousNames.administrator.name,
  )
}
