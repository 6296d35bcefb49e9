// Office packages: ZIP archives, parts with their relationships, and XML, for documents, workbooks and decks.
export * from './archive'
export * from './base64'
export * from './email'
export * from './package'
export * from './pictureSize'
export * from './textDecoding'
export * from './xml'
export * from './xmlReading'
