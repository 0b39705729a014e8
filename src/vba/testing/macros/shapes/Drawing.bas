Attribute VB_Name = "Drawing"
Option Explicit

' Shapes behind one interface.
Sub Main()
    Dim shapes As New Collection, shape As IShape, total As Double
    shapes.Add MakeCircle(2)
    shapes.Add MakeBox(3, 4)
    For Each shape In shapes
        Debug.Print TypeName(shape) & " " & shape.Label & ": " & Format(shape.Area, "0.00")
        total = total + shape.Area
        If TypeOf shape Is Box Then shape.Label = "big box"
    Next
    Debug.Print Format(total, "0.0"), shapes(2).Caption
End Sub

Private Function MakeCircle(ByVal radius As Double) As Circle
    Set MakeCircle = New Circle
    MakeCircle.Radius = radius
End Function

Private Function MakeBox(w, h) As Box
    Dim b As Box
    Set b = New Box
    b.Init w, h
    Set MakeBox = b
End Function
