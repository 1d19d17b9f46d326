/*
 * Creates the article templates of the demo, one English and one German. Each template becomes two
 * linked records: a handbook article marked as a template, which holds the text, and a row in
 * templates, which holds the title, description and search words. The name of the template
 * category decides the hotel, and the hotel decides the language.
 */
import { searchedWords } from '../../entries/templates/records.ts'
import { addArticle, saveText } from '../../posts/handbook/saveText.ts'
import { rootOf } from '../../posts/handbook/categoryTree.ts'
import { articleRow } from '../../posts/handbook/rows.ts'
import type { DemoContext } from '../demoContext.ts'

interface DemoArticleTemplate {
  /** Name of a category in the tree of template categories. */
  category: string
  by: string
  title: string
  description: string
  text: string
}

const templates: DemoArticleTemplate[] = [
  {
    category: 'Step by step',
    by: 'Tomás',
    title: 'Instruction',
    description: 'What somebody needs who does it for the first time',
    text: '<h3>What you need</h3><ul><li></li></ul><h3>How it goes</h3><ol><li></li><li></li></ol><h3>Whom you can ask</h3><p></p>',
  },
  {
    category: 'Anleitungen',
    by: 'Tomás',
    title: 'Anleitung',
    description: 'Was jemand braucht, der es zum ersten Mal macht',
    text: '<h3>Was man braucht</h3><ul><li></li></ul><h3>So geht es</h3><ol><li></li><li></li></ol><h3>Wen man fragen kann</h3><p></p>',
  },
]

export function fillArticleTemplates({ db, now, personNamed }: DemoContext) {
  for (const { category, by, title, description, text } of templates) {
    // If several hotels have a category of this name, the node with the lowest ID wins. If none
    // has, the destructuring below throws, so the template categories must be filled first.
    const node = db.get<{ ID: number; quorlID: number; language: string }>(
      `SELECT treeNodes.ID, quorlID, language FROM treeNodes JOIN quorls ON quorls.ID = quorlID
       WHERE tree = 'template article' AND treeNodes.name = ? ORDER BY treeNodes.ID LIMIT 1`,
      category,
    )!
    const { quorlID, language: lang } = node
    const createrID = personNamed(by).ID
    const categoryID = rootOf(db, quorlID)!.ID
    // The article gets an empty title and the root category; the title to show and the template
    // category stand in the templates row below.
    const ID = addArticle(db, { quorlID, categoryID, title: '', lang, createrID, isTemplate: 1 })
    saveText(
      db,
      articleRow(db, ID)!,
      { title: '', text, tags: '', comments: null },
      { userID: createrID, hash: null },
      { getsNewNumber: true },
    )
    db.insert('templates', {
      type: 'article',
      itemType: 'article',
      kind: 'article',
      entryID: ID,
      quorlID,
      title,
      description,
      words: searchedWords({ title, description }),
      categoryID: node.ID,
      isDraft: 0,
      options: '{}',
      createrID,
      createTime: now,
    })
  }
}
