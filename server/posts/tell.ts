import type { Database } from '../core/database.ts'
import { unixNow } from '../core/time.ts'
import { activity, notify } from '../entries/happenings.ts'
import { beginning } from '../entries/richText.ts'
import { postEntry } from './postKind.ts'
import { recipientsOf } from './records.ts'
import type { PostRow } from './rows.ts'

/** Writes into the stream that a post is there or has changed; of a new one its recipients hear. */
export function tellOfPost(db: Database, post: PostRow, userID: number, action: 'create' | 'edit', isSilent = false) {
  const happening = { entry: postEntry(db, post), userID, action, text: beginning(post.text) }
  activity(db, happening)
  if (action === 'create' && !isSilent) notify(db, happening, recipientsOf(db, post))
}

/** Tells of posts whose time to be published has come. */
export function tellOfPublished(db: Database) {
  const due = db.all<PostRow>('SELECT * FROM posts WHERE isTold = 0 AND createTime <= ?', unixNow())
  for (const post of due) {
    db.transaction(() => {
      db.run('UPDATE posts SET isTold = 1 WHERE ID = ?', post.ID)
      tellOfPost(db, post, post.createrID, 'create')
    })
  }
}
