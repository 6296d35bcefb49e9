// The parts of a file's path, whichever system wrote it.

export const nameOfPath = (path: string): string => path.split(/[\\/]/).at(-1) ?? ''

/** In lower case, without its dot; '' when the name has none. */
export const extensionOf = (path: string): string =>
  /\.([^.]+)$/.exec(nameOfPath(path))?.[1].toLowerCase() ?? ''
