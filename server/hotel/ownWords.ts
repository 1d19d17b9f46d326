import type { Database } from '../core/data/database.ts'
import { textsOf, type Texts } from '../core/texts.ts'

/** What a new hotel begins with: its people, the category of its ideas, and whoever looks after it. */
export function firstWords({ t }: Texts) {
  const name = t('Hotel administrator', 'user')
  const [givenName = '', ...others] = name.split(' ')
  return {
    everybody: t('Everybody', 'tasks'),
    ideas: t('General', 'ideas'),
    administrator: { name, givenName, surName: others.join(' ') },
  }
}

/** The file tells the language when the hotel is there already. What people have called otherwise keeps its name. */
export function translateFirstWords(db: Database, quorlID: number, former: string, language: string) {
  const [before, now] = [firstWords(textsOf(former)), firstWords(textsOf(language))]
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
