// Small PowerPoint decks. Places and sizes are in pixels of a slide of 960 by 540.
import { type Files, type Links, linksXml, OFFICE, PACKAGE, zipOf } from './package.ts';

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006';
const prefixes = `xmlns:a="${DRAWING}/main" xmlns:r="${OFFICE}/relationships" xmlns:m="${OFFICE}/math"
  xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`;

export type Box = [x: number, y: number, width: number, height: number];

export interface Slide {
  shapes: string;
  hidden?: boolean;
  links?: Links;
}

const emu = (pixels: number) => pixels * 9525;
const place = ([x, y, width, height]: Box) =>
  `<a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/>`;

export const fill = (colour: string) => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`;

/** In red. */
export const run = (text: string, font = '') =>
  `<a:r><a:rPr sz="2400">${fill('FF0000')}${font && `<a:latin typeface="${font}"/>`}</a:rPr><a:t>${text}</a:t></a:r>`;

export const shape = (box: Box, { look = '', paragraphs = '<a:p/>', body = '<a:bodyPr/>' }) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="2" name=""/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
    <p:spPr><a:xfrm>${place(box)}</a:xfrm><a:prstGeom prst="rect"/>${look}</p:spPr>
    <p:txBody>${body}<a:lstStyle/>${paragraphs}</p:txBody></p:sp>`;

export const textBox = (runs: string, box: Box = [40, 40, 880, 60]) =>
  shape(box, { paragraphs: `<a:p>${runs}</a:p>` });

export const picture = (box: Box, link: string) =>
  `<p:pic><p:nvPicPr><p:cNvPr id="3" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr>
    <p:blipFill><a:blip ${link}/><a:stretch><a:fillRect/></a:stretch></p:blipFill>
    <p:spPr><a:xfrm>${place(box)}</a:xfrm><a:prstGeom prst="rect"/></p:spPr></p:pic>`;

export const frame = (box: Box, kind: string, content: string) =>
  `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="4" name=""/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>
    <p:xfrm>${place(box)}</p:xfrm>
    <a:graphic><a:graphicData uri="${DRAWING}/${kind}">${content}</a:graphicData></a:graphic></p:graphicFrame>`;

export const chart = (box: Box, id: string) =>
  frame(box, 'chart', `<c:chart xmlns:c="${DRAWING}/chart" r:id="${id}"/>`);

/** The file of a chart with one red series. */
export function chartXml(kind: string, values: number[]): string {
  const points = `<ptCount val="${values.length}"/>${values.map((v, i) => `<pt idx="${i}"><v>${v}</v></pt>`).join('')}`;
  return `<chartSpace xmlns="${DRAWING}/chart" xmlns:a="${DRAWING}/main"><chart><plotArea>
    <${kind}><barDir val="col"/><ser><idx val="0"/><order val="0"/><spPr>${fill('FF0000')}</spPr>
      <cat><strRef><strCache>${points}</strCache></strRef></cat><val><numRef><numCache>${points}</numCache></numRef></val>
    </ser></${kind}></plotArea></chart></chartSpace>`;
}

const tree = (shapes = '') => `<p:cSld><p:spTree><p:nvGrpSpPr/><p:grpSpPr/>${shapes}</p:spTree></p:cSld>`;

/** For `others`: the layout of all slides. */
export const layoutOf = (shapes: string): Files => ({
  'slideLayouts/slideLayout1.xml': `<p:sldLayout ${prefixes}>${tree(shapes)}</p:sldLayout>`,
});

/** `others` are further files by their path under ppt/, such as media/photo.png. */
export function deckFile(slides: Slide[], others: Files = {}) {
  const layout: Links = { layout: ['slideLayout', '../slideLayouts/slideLayout1.xml'] };
  const links: Links = { master: ['slideMaster', 'slideMasters/slideMaster1.xml'] };
  const files: Files = {
    'slideMasters/slideMaster1.xml': `<p:sldMaster ${prefixes}>${tree()}</p:sldMaster>`,
    'slideMasters/_rels/slideMaster1.xml.rels': linksXml({
      ...layout,
      theme: ['theme', '../theme/theme1.xml'],
    }),
    ...layoutOf(''),
    'slideLayouts/_rels/slideLayout1.xml.rels': linksXml({
      master: ['slideMaster', '../slideMasters/slideMaster1.xml'],
    }),
    'theme/theme1.xml': `<a:theme ${prefixes}><a:themeElements/></a:theme>`,
    ...others,
  };
  for (const [index, slide] of slides.entries()) {
    const name = `slide${index + 1}.xml`;
    files[`slides/${name}`] =
      `<p:sld ${prefixes} show="${slide.hidden ? 0 : 1}">${tree(slide.shapes)}</p:sld>`;
    files[`slides/_rels/${name}.rels`] = linksXml({ ...layout, ...slide.links });
    links[`slide${index}`] = ['slide', `slides/${name}`];
  }
  files['_rels/presentation.xml.rels'] = linksXml(links);
  files['presentation.xml'] = `<p:presentation ${prefixes}>
    <p:sldIdLst>${slides.map((_, index) => `<p:sldId id="${256 + index}" r:id="slide${index}"/>`).join('')}</p:sldIdLst>
    <p:sldSz cx="${emu(960)}" cy="${emu(540)}"/></p:presentation>`;
  return zipOf({
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types"/>`,
    '_rels/.rels': linksXml({ main: ['officeDocument', 'ppt/presentation.xml'] }),
    ...Object.fromEntries(Object.entries(files).map(([path, content]) => [`ppt/${path}`, content])),
  });
}
