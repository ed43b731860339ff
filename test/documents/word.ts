import { linksPathOf } from '#shared/package-paths';
import { type Files, type Links, linksXml, OFFICE, PACKAGE, zipOf } from './package.ts';

export const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;

export const pageWith = (text: string) =>
  `<w:p><w:pPr><w:pageBreakBefore/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;

export const fraction = (above: string, below: string) =>
  `<w:p><m:oMath><m:f><m:num><m:r><m:t>${above}</m:t></m:r></m:num>
    <m:den><m:r><m:t>${below}</m:t></m:r></m:den></m:f></m:oMath></w:p>`;

/** What the older formula editor leaves in a text: a picture, which lies where the link `id` leads, and the formula. */
export const oldFormula = (id: string) =>
  `<w:object><v:shape id="old" style="width:60pt;height:30pt" stroked="f"><v:imagedata r:id="${id}"/></v:shape>
    <o:OLEObject xmlns:o="urn:schemas-microsoft-com:office:office" Type="Embed" ProgID="Equation.3" ShapeID="old" r:id="none"/></w:object>`;

export const table = (width: number, cells: string[], { place = '', look = '' } = {}) => {
  const rows = cells.map(
    (cell) => `<w:tr><w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/>${look}</w:tcPr>${cell}</w:tc></w:tr>`,
  );
  return `<w:tbl><w:tblPr>${place}<w:tblW w:w="${width}" w:type="dxa"/></w:tblPr>
    <w:tblGrid><w:gridCol w:w="${width}"/></w:tblGrid>${rows.join('')}</w:tbl>`;
};

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006';

const pictureOf = (fill: string, side: number) =>
  `<wp:extent cx="${side}" cy="${side}"/><wp:docPr id="1" name="a"/><a:graphic xmlns:a="${drawing}/main">
    <a:graphicData uri="${drawing}/picture"><pic:pic xmlns:pic="${drawing}/picture"><pic:nvPicPr><pic:cNvPr id="1" name="a"/>
    <pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip ${fill}/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>
    <pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="${side}" cy="${side}"/></a:xfrm>
    <a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>`;

/** A picture that lies where the link `id` leads. */
export const linkedPicture = (id: string) =>
  `<w:p><w:r><w:drawing><wp:inline xmlns:wp="${drawing}/wordprocessingDrawing">${pictureOf(`r:link="${id}"`, 99_000)}
    </wp:inline></w:drawing></w:r></w:p>`;

/** A picture in the file, so many points high and wide, that floats below the top of an empty line. */
export const floatingPicture = (id: string, side: number) =>
  `<w:p><w:r><w:drawing><wp:anchor xmlns:wp="${drawing}/wordprocessingDrawing" simplePos="0" relativeHeight="1"
    behindDoc="0" locked="0" layoutInCell="1" allowOverlap="1"><wp:simplePos x="0" y="0"/>
    <wp:positionH relativeFrom="column"><wp:posOffset>0</wp:posOffset></wp:positionH>
    <wp:positionV relativeFrom="paragraph"><wp:posOffset>0</wp:posOffset></wp:positionV>
    ${pictureOf(`r:embed="${id}"`, side * 12_700).replace('/>', '/><wp:wrapNone/>')}</wp:anchor></w:drawing></w:r></w:p>`;

/** As wide as a cell of the same number. */
export const textBox = (width: number, content: string) => {
  const size = `cx="${width * 635}" cy="6000000"`;
  const shape = 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape';
  return `<w:p><w:r><w:drawing><wp:inline xmlns:wp="${drawing}/wordprocessingDrawing"><wp:extent ${size}/>
    <wp:docPr id="2" name="b"/><a:graphic xmlns:a="${drawing}/main"><a:graphicData uri="${shape}">
    <wps:wsp xmlns:wps="${shape}"><wps:cNvSpPr txBox="1"/><wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm>
    <a:prstGeom prst="rect"><a:avLst/></a:prstGeom></wps:spPr><wps:txbx><w:txbxContent>${content}</w:txbxContent></wps:txbx>
    <wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`;
};

/** One of a Word file's texts, such as a header ("hdr") or the styles. */
export const wordPart = (kind: string, content: string) =>
  `<w:${kind} xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"
    xmlns:m="${OFFICE}/math" xmlns:r="${OFFICE}/relationships" xmlns:v="urn:schemas-microsoft-com:vml">${content}</w:${kind}>`;

/** `others` are further files by their path beside the main text, such as media/photo.png. */
export function wordFile(body: string, links: Links = {}, others: Files = {}, main = 'word/document.xml') {
  const beside = (path: string) => main.replace(/[^/]+$/, path);
  return zipOf({
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      <Default Extension="png" ContentType="image/png"/>
      <Override PartName="/${main}"
        ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    '_rels/.rels': linksXml({ main: ['officeDocument', main] }),
    [linksPathOf(main)]: linksXml(links),
    ...Object.fromEntries(Object.entries(others).map(([path, content]) => [beside(path), content])),
    [main]: wordPart('document', `<w:body>${body}</w:body>`),
  });
}
