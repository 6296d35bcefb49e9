"""Prints what is wrong with a PPTX package, one fault a line."""
import posixpath
import sys
import xml.etree.ElementTree as ET
import zipfile

P = '{http://schemas.openxmlformats.org/presentationml/2006/main}'
R = '{http://schemas.openxmlformats.org/officeDocument/2006/relationships}'

package = zipfile.ZipFile(sys.argv[1])
names = package.namelist()
if package.testzip() or len(set(names)) < len(names):
    print('damaged archive')
types = ET.fromstring(package.read('[Content_Types].xml'))
extensions = {row.get('Extension') for row in types} - {'xml'}
typed = {row.get('PartName')[1:] for row in types if row.get('PartName')}
for name in typed - set(names):
    print('typed but missing:', name)

for name in ['', *names]:
    folder, base = posixpath.split(name)
    listed = posixpath.join(folder, '_rels', base + '.rels')
    links = ET.fromstring(package.read(listed)) if listed in names else []
    for link in links:
        target = posixpath.normpath(posixpath.join(folder, link.get('Target')))
        if link.get('TargetMode') != 'External' and target not in names:
            print('no target:', name, target)
    if name in ('', '[Content_Types].xml'):
        continue
    if name not in typed and name.rsplit('.', 1)[1] not in extensions:
        print('untyped:', name)
    if not name.endswith('.xml'):
        continue
    root = ET.fromstring(package.read(name))
    used = {value for node in root.iter() for key, value in node.items() if key.startswith(R) and value}
    for missing in used - {link.get('Id') for link in links}:
        print('no relationship:', name, missing)
    shapes, times = ([node.get('id') for node in root.iter(P + tag)] for tag in ('cNvPr', 'cTn'))
    if len(set(shapes)) < len(shapes) or len(set(times)) < len(times):
        print('an id twice:', name)
    for spid in {node.get('spid') for node in root.iter()} - {None, *shapes}:
        print('no shape:', name, spid)
    if any(len(node) == 0 for node in root.iter(P + 'childTnLst')):
        print('empty time node:', name)
