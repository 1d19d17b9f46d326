import type { RoomMinibar, StockedArticle } from '../../../api/operations/minibar.ts'
import type { Database } from '../../core/data/database.ts'

const typesInRoomSql = `
  SELECT typeID FROM roomTypeUnits JOIN minibarRooms USING (roomTypeID) JOIN minibarTypes ON minibarTypes.ID = typeID
  WHERE unitID = ?1 AND useForRooms = 1`

export const hasMinibar = (db: Database, unitID: number) => Boolean(db.get(typesInRoomSql, unitID))

/** Returns the minibars of a room, which depend on its type. Missing ones are created, and count as full. */
export function minibarsOf(db: Database, unitID: number): RoomMinibar[] {
  db.tryToWrite(() =>
    db.run(
      `INSERT OR IGNORE INTO minibars (unitID, typeID) SELECT DISTINCT ?1, typeID FROM (${typesInRoomSql})`,
      unitID,
    ),
  )
  const minibars = db.all<{ ID: number; unitID: number; typeID: number; title: string }>(
    `SELECT minibars.*, title FROM minibars JOIN minibarTypes ON minibarTypes.ID = typeID
     WHERE unitID = ?1 AND typeID IN (${typesInRoomSql})
     ORDER BY minibars.ID`,
    unitID,
  )
  return minibars.map(({ ID, typeID, title }) => ({
    ID,
    unitID,
    minibarTypeID: typeID,
    title,
    articles: db.all<StockedArticle>(
      `SELECT minibarArticles.ID, title, price / 100.0 AS price, max(0, minibarContents.count - coalesce(taken.count, 0)) AS count
         FROM minibarContents JOIN minibarArticles ON minibarArticles.ID = minibarContents.articleID
           LEFT JOIN minibarTaken AS taken ON taken.articleID = minibarArticles.ID AND minibarID = ?
         WHERE typeID = ? AND isDeleted = 0 ORDER BY minibarArticles.ID`,
      ID,
      typeID,
    ),
  }))
}

/** Subtracts these articles from the stock, until the minibar is refilled. */
export function reduceStock(db: Database, minibarID: number, items: { articleID: number; count: number }[]) {
  for (const { articleID, count } of items) {
    db.run(
      `INSERT INTO minibarTaken (minibarID, articleID, count) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET count = count + excluded.count`,
      minibarID,
      articleID,
      count,
    )
  }
}
