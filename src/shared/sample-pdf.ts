const DRAWING =
  'BT /F 20 Tf 9 9 Td (Warm up) Tj ET 9 9 m 50 80 99 9 200 90 c S ' +
  'q 50 0 0 50 99 30 cm BI /W 2 /H 2 /CS /RGB /BPC 8 /F /AHx ID ff0000ff0000ff0000ff0000> EI Q';

/** Has a text, a curve and a picture. */
export const SAMPLE_PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 112.5]/Contents 4 0 R
  /Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj
4 0 obj <</Length ${DRAWING.length}>> stream
${DRAWING}
endstream endobj
trailer <</Root 1 0 R>>`;
