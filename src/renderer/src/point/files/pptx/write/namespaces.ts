// The namespaces and content types of a presentation's parts.

import { RELATIONSHIP_TYPES } from '../../../../office'

export const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006'
export const MC = 'http://schemas.openxmlformats.org/markup-compatibility/2006'
export const P14 = 'http://schemas.microsoft.com/office/powerpoint/2010/main'
export const P159 = 'http://schemas.microsoft.com/office/powerpoint/2015/09/main'

/** Of the root element of slides, masters and the presentation. */
export const NAMESPACES = {
  'xmlns:a': `${DRAWING}/main`,
  'xmlns:r': RELATIONSHIP_TYPES,
  'xmlns:p': 'http://schemas.openxmlformats.org/presentationml/2006/main',
}

export const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument'

export const partType = (name: string): string => `${OFFICE_TYPE}.presentationml.${name}+xml`
