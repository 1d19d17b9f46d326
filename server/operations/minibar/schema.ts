/** The products in minibars, and what was taken. Prices are in hundredths of the currency. */
export const minibarSchema = `
  CREATE TABLE minibarArticles (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    title TEXT NOT NULL,
    price INTEGER NOT NULL,
    commodityID INTEGER NOT NULL DEFAULT 0,
    isDeleted INTEGER NOT NULL DEFAULT 0 -- charges still refer to it
  ) STRICT;
  CREATE INDEX minibarArticlesOfQuorl ON minibarArticles (quorlID);

  CREATE TABLE minibarTypes (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    title TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    useForRooms INTEGER NOT NULL DEFAULT 1
  ) STRICT;
  CREATE INDEX minibarTypesOfQuorl ON minibarTypes (quorlID);

  -- How many of each article a full minibar contains.
  CREATE TABLE minibarContents (
    typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE,
    articleID INTEGER NOT NULL REFERENCES minibarArticles ON DELETE CASCADE,
    count INTEGER NOT NULL,
    PRIMARY KEY (typeID, articleID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX contentsOfArticle ON minibarContents (articleID);

  CREATE TABLE minibarRooms (
    typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE,
    roomTypeID INTEGER NOT NULL REFERENCES roomTypes ON DELETE CASCADE,
    PRIMARY KEY (typeID, roomTypeID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX minibarsOfRoomType ON minibarRooms (roomTypeID);

  CREATE TABLE minibars (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    typeID INTEGER NOT NULL REFERENCES minibarTypes ON DELETE CASCADE
  ) STRICT;
  CREATE UNIQUE INDEX minibarsOfRoom ON minibars (unitID, typeID);
  CREATE INDEX minibarsOfType ON minibars (typeID);

  -- Articles that were taken since the last refill.
  CREATE TABLE minibarTaken (
    minibarID INTEGER NOT NULL REFERENCES minibars ON DELETE CASCADE,
    articleID INTEGER NOT NULL REFERENCES minibarArticles ON DELETE CASCADE,
    count INTEGER NOT NULL,
    PRIMARY KEY (minibarID, articleID)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX takenOfArticle ON minibarTaken (articleID);

  CREATE TABLE minibarCharges (
    ID INTEGER PRIMARY KEY AUTOINCREMENT,
    quorlID INTEGER NOT NULL REFERENCES quorls ON DELETE CASCADE,
    unitID INTEGER NOT NULL REFERENCES workUnits ON DELETE CASCADE,
    articleID INTEGER REFERENCES minibarArticles ON DELETE SET NULL,
    title TEXT NOT NULL, -- name of the article at that time
    count INTEGER NOT NULL,
    price INTEGER NOT NULL, -- total for all pieces
    salesOutlet INTEGER,
    userID INTEGER REFERENCES users ON DELETE SET NULL,
    requestKey TEXT NOT NULL, -- idempotency key of the request, which may arrive more than once
    createTime INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX chargesOfRoom ON minibarCharges (unitID, createTime);
  CREATE INDEX chargesOfQuorl ON minibarCharges (quorlID, createTime);
  CREATE INDEX chargesByRequest ON minibarCharges (requestKey);
`

export const addFillTime = 'ALTER TABLE minibars ADD COLUMN fillTime INTEGER NOT NULL DEFAULT 0'
