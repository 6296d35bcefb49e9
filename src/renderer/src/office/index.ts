// Office packages: ZIP archives, parts with their relationships, and XML, for documents, workbooks and decks.

export * from '../../../common/textDecoding'
export * from './archive'
export * from './base64'
export * from './carried'
export * from './charts'
export * from './email'
export * from './markup'
export * from './package'
export * from './pictureSize'
export * from './xml'
export * from './xmlReading'
